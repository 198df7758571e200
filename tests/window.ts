import type { Page } from '@playwright/test'

/** Shows the screen at a path, as its link does. */
export async function goTo(page: Page, path: string): Promise<void> {
  // Before that, nobody hears of the new address.
  await page.getByTestId('app-route-area').waitFor({ state: 'attached' })
  await page.evaluate((hash) => {
    window.location.hash = hash
  }, path)
}

/** The chat that is seen, of those that are open. */
export const chat = (page: Page) => page.locator('[data-session-id]').filter({ visible: true })

export const composer = (page: Page) => page.getByTestId('chat-input').filter({ visible: true })

export async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}
