import type { Page } from '@playwright/test'
import { chat } from './window.ts'

/** The run of a swarm, as its chat shows it. */
export const panel = (page: Page) => chat(page).getByTestId('swarm-run-panel')
