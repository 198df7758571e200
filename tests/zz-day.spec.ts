import { cpSync, existsSync, readFileSync, rmSync, writeFileSync, mkdirSync, readdirSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { button, card } from './controls.ts'
import { CONFIG, test } from './own-model.ts'
import { recipeLink } from './recipe-link.ts'
import { expect } from './vesk.ts'
import { chat, goTo, isIdle, newChat, say } from './window.ts'
const T = process.env.TRY_DIR!
const HOME = `${T}/home-${process.env.TRY}`
const KEPT = `${T}/kept`
const clicker = (page: Page) => page.evaluate(() => {
  const w = window as any
  if (w.__asked) return
  w.__asked = []
  setInterval(() => {
    const m = document.querySelector('[data-testid=recipe-warning-modal]')
    const b = m && ([...m.querySelectorAll('button')].find((b) => b.textContent!.trim() === 'Trust and Execute') as any)
    if (!b || b.disabled || b.getAttribute('aria-disabled') === 'true' || b.__done) return
    b.__done = true
    w.__asked.push(m!.textContent)
    b.click()
  }, 100)
})
const asked = (page: Page) => page.evaluate(() => (window as any).__asked.length as number)
const log = (...a: unknown[]) => { console.log(...a); writeFileSync(`${T}/day-${process.env.TRY}.txt`, `${a.join(' ')}\n`, { flag: 'a' }) }

test('day', async ({ vesk, model }) => {
  test.setTimeout(900_000)
  rmSync(HOME, { recursive: true, force: true })
  Object.assign(vesk, { home: HOME, userData: `${HOME}/profile` })
  model.respond = ({ last }) => last.trim() === 'Tidy up.' ? { calls: [{ name: 'subrecipe__look', input: {} }] } : { text: 'Done.' }
  const report = { title: 'Report', description: 'Reports', prompt: 'Report now.' }
  const tidy = { title: 'Tidy', description: 'Tidies', prompt: 'Tidy up.', sub_recipes: [{ name: 'look', path: 'parts/look.yaml' }] }
  const own = { title: 'Own', description: 'Calls a project', prompt: 'Own one.', sub_recipes: [{ name: 'look', path: `${HOME}/garden/.marlo/recipes/parts/look.yaml` }] }
  const look = { title: 'Look', description: 'Looks', prompt: 'Look at the moss.' }
  mkdirSync(HOME, { recursive: true })
  await model.start({ files: {
    [`${CONFIG}/recipes/report.yaml`]: JSON.stringify(report), [`${CONFIG}/recipes/own.yaml`]: JSON.stringify(own),
    'garden/.marlo/recipes/tidy.yaml': JSON.stringify(tidy), 'garden/.marlo/recipes/parts/look.yaml': JSON.stringify(look),
  } })
  const page = await vesk.page()
  await clicker(page)
  let before = 0
  const told = async (what: string) => { const now = await asked(page); log(`${what}: ${now - before} question(s)`); before = now }
  const use = async (name: string) => {
    await goTo(page, '/recipes')
    await button(card(page, name), 'Use recipe').click()
    await expect(chat(page)).toContainText('Done.')
    await isIdle(page)
  }
  for (const name of ['Report', 'Tidy', 'Own']) {
    await use(name); await told(`first use ${name}`)
    await use(name); await told(`second use ${name}`)
    await goTo(page, '/recipes')
    await button(card(page, name), 'Add schedule').click()
    await button(page, 'Save').click()
    await expect(card(page, name)).toContainText('Runs')
    await told(`schedule ${name}`)
  }
  await goTo(page, '/recipes')
  await button(card(page, 'Tidy'), /slash command/i).click()
  await page.getByRole('dialog').getByRole('textbox').fill('tidying')
  await button(page, 'Save').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await told('command Tidy')
  for (const n of [1, 2, 3]) {
    await vesk.desktop.openUrl(recipeLink({ title: 'Greet', description: 'Greets', prompt: 'Good morning.' }))
    const other = await vesk.page(n)
    await clicker(other)
    await expect(chat(other)).toContainText('Done.')
    log(`link ${n}: ${await asked(other)} question(s)`)
  }
  await vesk.quit()
  if (process.env.TRY === 'old') { rmSync(KEPT, { recursive: true, force: true }); cpSync(HOME, KEPT, { recursive: true, filter: (f) => !/\.sock$|Singleton/.test(f) }) }
})

test('renewal', async ({ vesk, model }) => {
  test.setTimeout(900_000)
  const OLD = `${T}/home-old`
  rmSync(OLD, { recursive: true, force: true })
  cpSync(KEPT, OLD, { recursive: true })
  Object.assign(vesk, { home: OLD, userData: `${OLD}/profile` })
  model.respond = ({ last }) => last.trim() === 'Tidy up.' || last.trim() === 'Own one.' ? { calls: [{ name: 'subrecipe__look', input: {} }] } : { text: 'Done.' }
  const store = readdirSync(OLD, { recursive: true }).map(String).find((f) => /engine\/schedules\.json$/.test(f))!
  const jobs = JSON.parse(readFileSync(`${OLD}/${store}`, 'utf8'))
  log(JSON.stringify(jobs))
  for (const job of jobs.jobs) job.cron = '*/20 * * * * *'
  writeFileSync(`${OLD}/${store}`, JSON.stringify(jobs))
  const provider = `${CONFIG}/custom_providers/custom_garden.json`
  const known = JSON.parse(readFileSync(`${OLD}/${provider}`, 'utf8'))
  await vesk.start({ args: ['--dir', `${OLD}/garden`], files: { [provider]: JSON.stringify({ ...known, apiUrl: model.url }) } })
  const page = await vesk.page()
  await page.evaluate(() => { const w = window as any; w.__seen = 0; new MutationObserver(() => { if (document.querySelector('[data-testid=recipe-warning-modal]')) w.__seen++ }).observe(document.body, { childList: true, subtree: true }) })
  const heard = () => [...new Set(model.asked.map(({ last }) => last.trim().slice(0, 60)))].sort()
  await expect.poll(heard, { timeout: 300_000 }).toEqual(expect.arrayContaining(['Report now.', 'Tidy up.', 'Own one.', 'Look at the moss.']))
  log('on time', heard().join(' | '))
  const n = model.asked.length
  await newChat(page)
  await say(page, '/tidying')
  await expect(chat(page)).toContainText('Done.')
  log('command went on', model.asked.slice(n).some(({ body }) => JSON.stringify(body).includes('stands for the recipe')))
  log('questions seen:', await page.evaluate(() => (window as any).__seen))
  await clicker(page)
  for (const name of ['Report', 'Tidy', 'Own', 'Report', 'Tidy', 'Own']) {
    const before = await asked(page)
    await goTo(page, '/recipes')
    await button(card(page, name), 'Use recipe').click()
    await expect(chat(page)).toContainText('Done.')
    await isIdle(page)
    log(`use ${name} after the update: ${(await asked(page)) - before}`)
  }
})
