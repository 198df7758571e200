import type { Locator, Page } from '@playwright/test'
import { expect, test, type Vesk } from './vesk'

const env = { MARLO_DEFAULT_PROVIDER: 'practice', MARLO_DEFAULT_MODEL: 'practice' }

interface Seed {
  title: string
  folder?: string
  text?: string
}

/** Starts with sessions that were there before; answers their ids. */
async function startWith(vesk: Vesk, seeds: Seed[], settings?: object): Promise<{ page: Page; ids: string[] }> {
  for (const { folder = 'harbor' } of seeds) vesk.write(`${folder}/README`, '')
  await vesk.start({ env, settings })
  const sessions = seeds.map(({ title, folder = 'harbor', text = title }) => ({
    title,
    cwd: `${vesk.home}/${folder}`,
    messages: [{ role: 'user' as const, text }],
  }))
  const ids = await vesk.engine<string[]>({ do: 'set', sessions })
  const page = await vesk.page()
  await page.reload()
  return { page, ids }
}

const composer = (page: Page) => page.getByTestId('chat-input-card').locator('textarea').filter({ visible: true })

async function say(page: Page, text: string) {
  await composer(page).fill(text)
  await composer(page).press('Enter')
}

const goTo = (page: Page, path: string) =>
  page.evaluate((hash) => {
    window.location.hash = hash
  }, path)

test('a first project leads from the empty start to its first session', async ({ vesk }) => {
  vesk.write('field-notes/README', '')
  await vesk.start({ env })
  const page = await vesk.page()
  await expect(page.getByTestId('project-landing')).toContainText('Start from a project')

  await vesk.desktop.answerDialogs([`${vesk.home}/field-notes`])
  await page.getByRole('button', { name: 'Add a project', exact: true }).click()
  await expect(page.getByTestId('continue-landing')).toContainText(
    'No sessions yet. Start the first one in field-notes.',
  )
  const row = page.getByTestId(`project-row-${vesk.home}/field-notes`)
  await expect(row).toContainText('No sessions yet')

  await page.getByRole('button', { name: 'New session in field-notes' }).click()
  await expect(composer(page)).toBeVisible()
  await expect(row.getByTestId(/^session-row-/)).toHaveAttribute('aria-current', 'true')
})

test('chats go on while one is elsewhere, and are found as they were left', async ({ vesk }) => {
  const { page, ids } = await startWith(vesk, [
    { title: 'Long', text: 'A line\n'.repeat(200) },
    { title: 'Other', folder: 'field-notes' },
  ])
  const [long, other] = ids.map((id) => page.getByTestId(`session-row-${id}`))
  const scroller = page.locator(`[data-session-id="${ids[0]}"]`).getByTestId('messages')
  await long!.click()
  await say(page, '#long:120')
  await composer(page).fill('A thought')
  await scroller.evaluate((element) => element.scrollTo(0, 300))
  const answer = scroller.locator('[data-role="assistant"]').last()
  const before = (await answer.textContent())!.length

  await other!.click()
  await expect(composer(page)).toHaveValue('')
  await goTo(page, '/settings')
  await expect(composer(page)).toHaveCount(0)
  await expect(long!.getByTestId('session-running-pill')).toBeVisible()
  await long!.click()
  expect((await answer.textContent())!.length).toBeGreaterThan(before)
  await expect(composer(page)).toHaveValue('A thought')
  expect(await scroller.evaluate((element) => element.scrollTop)).toBe(300)
})

test('a new name shows everywhere, also in the other window', async ({ vesk }) => {
  const { page, ids } = await startWith(vesk, [{ title: 'Plan' }])
  await page.evaluate(() => window.desktopBridge.createChatWindow())
  const second = await vesk.page(1)
  await expect(second.getByTestId(`session-row-${ids[0]}`)).toContainText('Plan')

  await page.getByTestId(`session-row-${ids[0]}`).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  await page.getByLabel('Name').fill('Roadmap')
  await page.getByTestId('rename-save').click()
  for (const window of [page, second])
    await expect(window.getByTestId(`session-row-${ids[0]}`)).toContainText('Roadmap')
  await expect(page.getByTestId(`landing-session-${ids[0]}`)).toContainText('Roadmap')
})

test('closing a window over a running answer asks first', async ({ vesk }) => {
  const { page, ids } = await startWith(vesk, [{ title: 'Essay' }])
  await page.getByTestId(`session-row-${ids[0]}`).click()
  await say(page, '#hang')
  await expect(page.getByTestId('indicator-running')).toBeVisible()
  const [{ id }] = (await vesk.desktop.windows()) as [{ id: number }]
  const dialog = page.getByTestId('confirm-close-run-dialog')

  await vesk.desktop.closeWindow(id)
  await expect(dialog).toContainText('Chat: Essay')
  await page.getByRole('button', { name: 'Keep answering' }).click()
  await expect(dialog).toBeHidden()
  await expect(page.getByTestId('indicator-running')).toBeVisible()

  await vesk.desktop.closeWindow(id)
  await page.getByRole('button', { name: 'Stop the answer and close' }).click()
  await expect.poll(() => vesk.pages().length).toBe(0)
})
