import type { Locator, Page } from '@playwright/test'

/** A page, a part of it, or a frame in it. */
type Within = Pick<Page, 'getByRole'>

export const button = (within: Within, name: string | RegExp) => within.getByRole('button', { name, exact: true })
/** Chats that are open stay in the page with their buttons, also when they are not seen. */
export const visibleButton = (within: Within, name: string) => button(within, name).filter({ visible: true })
export const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
export const card = (page: Page, name: string) => page.getByRole('article', { name, exact: true })

/** An option is found by a part of its name. */
export async function choose(within: Page | Locator, select: string, option: string) {
  await within.getByRole('combobox', { name: select, exact: true }).click()
  const page = 'page' in within ? within.page() : within
  await page.getByRole('option', { name: option }).click()
}
