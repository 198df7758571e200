import type { Page } from '@playwright/test'
import { button } from './controls.ts'
import { test } from './own-model.ts'
import { expect } from './vesk.ts'
import { chat, composer, goTo, isIdle, queued, say } from './window.ts'

/**
 * Starts recording what the chat announces to screen readers. Returns a function that returns the announcements so far.
 */
async function listen(page: Page): Promise<() => Promise<string[]>> {
  const heard = await page.evaluateHandle(() => {
    const told: string[] = []
    const line = document.querySelector(
      '[data-session-id]:not([inert]) [data-testid=conversation-pane] > [role=status]',
    )!
    new MutationObserver(() => told.push(line.textContent)).observe(line, {
      childList: true,
      characterData: true,
      subtree: true,
    })
    Object.assign(document, { ariaNotify: (text: string) => told.push(text.replaceAll(/\s+/g, ' ')) })
    return told
  })
  return () => heard.evaluate((told) => told)
}

test('announces questions, finished responses and new pages to screen readers', async ({ vesk, model }) => {
  const extensions = { developer: { enabled: true, type: 'builtin', name: 'developer' } }
  await model.start({ config: { MARLO_MODE: 'smart_approve', extensions } })
  const page = await vesk.page()
  await goTo(page, '/pair?newSession=1')
  await isIdle(page)
  await expect(composer(page)).toBeFocused()
  const heard = await listen(page)
  const all: string[] = []
  const hears = (...texts: string[]) => {
    all.push(...texts, '')
    return expect.poll(heard).toEqual(all)
  }

  model.replies.push(
    { calls: [{ name: 'developer__shell', input: { command: 'curl bees.example' } }] },
    { text: 'No bees.' },
    { text: 'The **area** is \\(x^2\\).\n\n- Roses\n- Thyme' },
  )
  await say(page, 'Count the bees')
  const question = chat(page).getByRole('group', { name: 'Vesk would like to call Shell. Allow?' })
  await say(page, 'Measure the garden')
  await expect(queued(page)).toHaveCount(1)
  await expect(chat(page).getByRole('status').filter({ hasText: '1 message queued' })).toBeVisible()
  await button(question, 'Deny').click()
  const working = 'Vesk is working on it…'
  await hears(working, 'Vesk is waiting…', working, 'Vesk finished the task.', 'The area is x^2 . Roses Thyme')
  await expect(chat(page).getByRole('group', { name: 'You', exact: true })).toHaveCount(2)
  await expect(chat(page).getByRole('group', { name: 'Vesk', exact: true }).last()).toContainText('Thyme')

  // A turn that fails at once could end before it is announced.
  const { respond } = model
  model.respond = async (asked) => {
    await expect.poll(async () => (await heard()).at(-1)).toBe(working)
    return respond(asked)
  }
  model.replies.push({ status: 401 }, { text: 'la '.repeat(400), pauseMs: 30 })
  await say(page, 'Fail')
  await expect(chat(page).getByRole('alert')).toContainText('did not accept the key')
  await hears(working)
  await say(page, 'Sing')
  await expect(chat(page)).toContainText('la la')
  await button(chat(page), 'Stop').click()
  await hears(working)

  // The focused element disappears with the chat, so the heading of the new page gets focus.
  await page.keyboard.press('ControlOrMeta+,')
  await expect(page.getByRole('heading', { name: 'Settings', level: 1 })).toBeFocused()
  await goTo(page, '/configure-providers')
  await expect(page.getByTestId('provider-selection-heading')).toBeFocused()
})
