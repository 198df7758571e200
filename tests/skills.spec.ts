import { existsSync, rmSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expectAccessible } from './accessible.ts'
import { button } from './controls.ts'
import { expectReadable } from './readable.ts'
import { expect, test, type Vesk } from './vesk.ts'
import { chat, composer, goTo, newChat, watchNotices } from './window.ts'

const LESSON = '.agents/skills/stack-node/SKILL.md'
const skill = (name: string, text: string) => `---\nname: ${name}\ndescription: About ${name}\n---\n\n${text}`

const row = (page: Page, name: string) => page.getByTestId('skill-row').filter({ hasText: name })
const focusWindow = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('focus')))

async function openSkills(vesk: Vesk) {
  await vesk.start({ isPractice: true, args: ['--dir', `${vesk.home}/Projects/corner-bakery`] })
  const page = await vesk.page()
  await goTo(page, '/skills')
  return { page, detail: page.getByTestId('library-detail') }
}

test('groups skills, and explains what is wrong with a broken one', async ({ vesk }) => {
  const { page, detail } = await openSkills(vesk)
  const groups = page.getByTestId('library-list-column').getByRole('heading')
  await expect(groups).toHaveText(["Couldn't read", 'Learned by Vesk', 'This project', 'Yours', 'Built in'])
  await expect(page.getByTestId('skill-unreadable-detail')).toContainText(/line 3.*meeting-minutes\/SKILL.md and this/)
  vesk.write('.agents/skills/meeting-minutes/SKILL.md', skill('meeting-minutes', 'Mended'))
  await focusWindow(page)
  await expect(row(page, 'meeting-minutes')).toBeVisible()

  await row(page, 'release-notes').click()
  await button(page, 'commits.sh').click()
  await expect(page.getByTestId('skill-open-file')).toContainText(/scripts\/commits.sh.*git log/s)
  await expectAccessible(page)
  await expectReadable(detail.getByRole('button'))
  await button(page, 'Back to SKILL.md').click()
  await expect(detail).toContainText('Leave out what no customer would notice.')

  await row(page, 'stack-node').click()
  await button(page, 'Correct this').click()
  const notes = page.getByRole('textbox', { name: 'Your notes' })
  await notes.fill('We use pnpm here.')
  for (const leave of [button(page, 'Done editing'), row(page, 'release-notes')]) {
    await leave.click()
    await button(page, 'Keep editing').click()
    await expect(notes).toHaveValue('We use pnpm here.')
  }
  const search = page.getByRole('textbox', { name: 'Search skills by name or description' })
  await search.fill('release')
  await expect(row(page, 'stack-node')).toHaveCount(0)
  await expect(notes).toHaveValue('We use pnpm here.')
  await button(page, 'Clear search').click()
  vesk.write(LESSON, '---\nname: stack-node\ndescription: Rewritten\n---\n\nA newer lesson.\n')
  await focusWindow(page)
  await expect(row(page, 'stack-node')).toContainText('Rewritten')
  await expect(notes).toHaveValue('We use pnpm here.')
  await button(page, 'Save notes').click()
  await button(page, 'Cancel my save').click()
  expect(vesk.read(LESSON)).not.toContain('pnpm')
  await button(page, 'Save notes').click()
  await button(page, "Keep Vesk's new lesson").click()
  await expect
    .poll(() => vesk.read(LESSON))
    .toContain('description: Rewritten\n---\n\nA newer lesson.\n\n## Your notes\n\nWe use pnpm here.\n')
  await expect(button(page, 'Save notes')).toBeDisabled()
  await button(page, 'Done editing').click()
  await expect(detail).toContainText(/A newer lesson.*We use pnpm here/s)

  await button(page, 'Ask AI about it').click()
  await expect(page.getByTestId('session-title-trigger')).toContainText('Skill · stack-node')
  await expect(chat(page)).toContainText('I want to work on my Vesk skill')
})

test('uses a project’s skill rather than the user’s own with the same name', async ({ vesk }) => {
  const [own, theirs] = ['.agents/skills/release', 'shop/.agents/skills/release']
  await vesk.start({
    args: ['--dir', `${vesk.home}/shop`],
    files: {
      [`${own}/SKILL.md`]: skill('release', 'Mine'),
      [`${theirs}/SKILL.md`]: skill('release', 'Theirs'),
      '.agents/skills/tidy/SKILL.md': skill('tidy', 'Mine'),
    },
  })
  const page = await vesk.page()
  await newChat(page)
  await composer(page).pressSequentially('/')
  await expect(page.getByRole('option', { name: 'release' })).toHaveText('releaseAbout releaseFrom this project')
  await expect(page.getByRole('option', { name: 'tidy' })).toHaveText('tidyAbout tidy')
  await expectAccessible(page)
})

test('keeps the typed text of a skill if saving fails', async ({ vesk }) => {
  const { page, detail } = await openSkills(vesk)
  const fail = (call: string) =>
    vesk.engine({ do: 'plan', method: `_marlo/unstable/sources/${call}`, error: { message: 'The disk is full.' } })
  const choose = async (name: string, entry: string) => {
    await row(page, name).click({ button: 'right' })
    await page.getByRole('menuitem', { name: entry }).click()
  }

  await choose('seasonal-menu', 'Edit')
  const editor = page.getByRole('textbox', { name: 'Skill instructions' })
  await expect(editor).toBeFocused()
  await editor.fill('Ask the baker first.')
  await fail('update')
  await button(page, 'Save').click()
  await expect(detail.getByRole('alert')).toHaveText('The disk is full.')
  await button(page, 'Save').click()
  await expect
    .poll(() => vesk.read('Projects/corner-bakery/.agents/skills/seasonal-menu/SKILL.md'))
    .toContain('Ask the baker first.')

  const notices = await watchNotices(page)
  await expect(editor).toBeEditable()
  await editor.fill('Ask the miller.')
  await vesk.engine({ do: 'plan', method: '_marlo/unstable/sources/update', isHeld: true, error: { message: 'Late.' } })
  await button(page, 'Save').click()
  await button(page, 'Done editing').click()
  await vesk.engine({ do: 'release' })
  await expect.poll(notices).toMatch(/Failed to save.*Late\./)

  await choose('release-notes', 'Delete')
  const prompt = page.getByRole('dialog')
  await expect(prompt).toContainText('Delete release-notes?')
  vesk.write('.agents/skills/meeting-minutes/SKILL.md', skill('meeting-minutes', 'Mended'))
  rmSync(`${vesk.home}/.agents/skills/release-notes`, { recursive: true })
  await focusWindow(page)
  await expect(prompt).toHaveCount(0)

  await choose('stack-node', 'Delete')
  await fail('delete')
  await prompt.getByRole('button', { name: 'Delete' }).click()
  await expect(prompt).toContainText(/Make Vesk forget stack-node\?.*The disk is full/)
  await prompt.getByRole('button', { name: 'Delete' }).click()
  await expect(row(page, 'stack-node')).toHaveCount(0)
  await expect(prompt).toHaveCount(0)
  expect(existsSync(`${vesk.home}/${LESSON}`)).toBe(false)

  const search = page.getByRole('textbox', { name: 'Search skills by name or description' })
  await search.fill('no such skill')
  await expect(detail).toBeEmpty()
  await button(page, 'Clear search').click()
  await expect(button(page, 'Ask AI about it')).toBeVisible()

  await vesk.engine({
    do: 'plan',
    method: '_marlo/unstable/sources/list',
    error: { message: 'The disk is gone.' },
  })
  await focusWindow(page)
  await expect(page.getByTestId('library-list-column')).toContainText('Error Loading Skills: The disk is gone.')
  await button(page, 'Try Again').click()
  await expect(row(page, 'seasonal-menu')).toBeVisible()
})
