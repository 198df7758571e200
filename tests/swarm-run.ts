import { expect, type Page } from '@playwright/test'
import { chat } from './window.ts'

/** The run of a swarm, as its chat shows it. */
export const panel = (page: Page) => chat(page).getByTestId('swarm-run-panel')

/** While a run ends, its panel moves below the conversation, and may stand in both places for a moment. */
export async function expectOutcome(page: Page, outcome: 'Done' | 'Failed') {
  await expect(panel(page).getByTestId('run-outcome-chip').filter({ hasText: outcome }).first()).toBeVisible()
  await expect(panel(page)).toHaveCount(1)
}
