import { expect, type Page } from '@playwright/test'

/** Shows the screen at a path, as its link does, and waits until it has taken the place of the one before. */
export async function goTo(page: Page, path: string): Promise<void> {
  // Before that, nobody hears of the new address.
  await page.getByTestId('app-route-area').waitFor({ state: 'attached' })
  await page.evaluate((hash) => {
    window.location.hash = hash
  }, path)
  await page.waitForFunction(() => {
    const shown = document.querySelector<HTMLElement>('[data-testid=app-route-area]')?.dataset.shows
    return shown === window.location.hash.slice(1)
  })
}

/** The chat that is seen, of those that are open. */
export const chat = (page: Page) => page.locator('[data-session-id]').filter({ visible: true })

export const tour = (page: Page) => page.getByTestId('vesk-tour')

export const composer = (page: Page) => page.getByTestId('chat-input').filter({ visible: true })

/** The messages that wait in the chat for their turn. */
export const queue = (page: Page) => chat(page).getByTestId('message-queue')
export const queued = (page: Page) => chat(page).getByTestId('queue-bubble')

export async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}

export const isIn = (page: Page, state: string) =>
  expect(page.getByTestId('chat-input-card').filter({ visible: true })).toHaveAttribute('data-chat-state', state)
export const isIdle = (page: Page) => isIn(page, 'idle')

/** Gives the path by which the chat is found again. */
export async function newChat(page: Page): Promise<string> {
  await goTo(page, '/')
  await expect(chat(page)).toHaveCount(0)
  await goTo(page, '#/pair?newSession=1')
  await expect(page).toHaveURL(/resumeSessionId=/)
  await isIdle(page)
  return new URL(page.url()).hash
}

/** A notice leaves after a few seconds, in which a slow machine may not get to look. So the page keeps what it showed. */
export async function watchNotices(page: Page): Promise<() => Promise<string>> {
  const seen = await page.evaluateHandle(() => {
    const texts = new Set<string>()
    new MutationObserver(() => {
      for (const notice of document.querySelectorAll('[data-sonner-toast]')) texts.add(notice.textContent)
    }).observe(document.body, { childList: true, subtree: true })
    return texts
  })
  return () => seen.evaluate((texts) => [...texts].join('\n'))
}
