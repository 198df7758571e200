import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium, type Page } from '@playwright/test'
import { endProcessesOf, processesOf } from '../scripts/practice/processes.mjs'
import { test as base, expect, type Vesk } from './vesk'
import { chat, goTo, say } from './window'

const PLAYED_CHAT = 'Fix the basket totals'

/** The world of `npm run practice`, in a folder below the home of the person whose Vesk this is. */
class Practice {
  readonly folder: string
  readonly home: string
  readonly runs: { child: ChildProcess; ended: Promise<unknown> }[] = []

  constructor(private readonly person: Vesk) {
    this.folder = join(person.home, 'world')
    this.home = join(this.folder, 'home')
  }

  /** With an environment full of what leads to the person's data. */
  run(...words: string[]) {
    const { VESK_FRAME_CONTROL, VESK_ENGINE_CONTROL, ...environment } = this.person.environment()
    const script = `
      import { practise } from '${pathToFileURL(resolve('scripts/practice/practise.mjs'))}'
      import { fail } from '${pathToFileURL(resolve('scripts/setup.mjs'))}'
      practise(process.argv[1], process.argv.slice(2)).then(process.exit, fail)`
    const child = spawn(process.execPath, ['--input-type=module', '-e', script, this.folder, ...words], {
      env: {
        ...environment,
        VESK_FRAME: 'stand-in',
        MARLO_PATH_ROOT: this.person.home,
        MARLO_EXTERNAL_BACKEND: '1',
        OPENAI_API_KEY: 'the-persons-key',
      },
    })
    const run = { child, said: '', ended: once(child, 'close').then(([code]) => code) }
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (text) => {
        run.said += text
      })
    this.runs.push(run)
    return run
  }

  private portFile = () => join(this.home, 'profile/chromium/DevToolsActivePort')

  /** The window of the Vesk that `start` starts. */
  async windowAfter(start: () => unknown): Promise<Page> {
    rmSync(this.portFile(), { force: true })
    await start()
    const port = () => Number(existsSync(this.portFile()) && readFileSync(this.portFile(), 'utf8').split('\n')[0])
    // The whole set-up comes first, and may wait for its turn.
    await expect.poll(port, { timeout: 180_000 }).toBeGreaterThan(0)
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`, { noDefaults: true })
    const pages = () => browser.contexts().flatMap((context) => context.pages())
    const find = () => pages().find((page) => page.url().includes('/main_window/'))
    await expect.poll(() => Boolean(find())).toBe(true)
    await expect(find()!.getByTestId('nav-trees')).toContainText(PLAYED_CHAT)
    return find()!
  }

  /** A program as the world's tools leave one behind: detached, and with no variable but its home. */
  leaveBehind(code: string) {
    const words = ['-e', `${code}; console.log('ready'); setInterval(() => {}, 1000)`]
    const child = spawn(process.execPath, words, { detached: true, env: { HOME: this.home } })
    return once(child.stdout, 'data')
  }
}

const test = base.extend<{ practice: Practice }>({
  practice: async ({ vesk }, use) => {
    const practice = new Practice(vesk)
    await use(practice)
    for (const { child } of practice.runs) child.kill('SIGKILL')
    await endProcessesOf(practice.home)
    await Promise.all(practice.runs.map(({ ended }) => ended))
  },
})

async function newChat(page: Page, text: string) {
  await expect(page.getByTestId('nav-trees')).toBeVisible()
  await page.evaluate((text) => window.desktopBridge.emit('set-initial-message', null, text), text)
  await expect(chat(page)).toContainText(`I read “${text}”`)
}

test('the practice world opens beside the person’s Vesk, is kept, and leaves nothing running', async ({
  vesk,
  practice,
}) => {
  test.slow()
  await vesk.start()
  const own = await vesk.page()
  await newChat(own, 'Private matters')

  let page = await practice.windowAfter(() => practice.run())
  await newChat(page, 'Only practising')
  for (const [window, has, hasNot] of [
    [own, 'Private matters', /Only practising|basket/],
    [page, 'Only practising', /Private matters/],
  ] as const) {
    await goTo(window, '/sessions')
    await window.reload()
    await expect(window.getByTestId('app-route-area')).toContainText(has)
    await expect(window.locator('body')).not.toContainText(hasNot)
  }
  if (process.platform === 'linux') {
    const engine = processesOf(practice.home).find(({ command }) => command.includes('qva serve'))!
    const variables = readFileSync(`/proc/${engine.pid}/environ`, 'utf8')
    expect(variables).not.toContain('the-persons-key')
    expect(variables).toContain('MARLO_NO_LINK_SCHEMES=1')
  }

  const refused = practice.run('--reset')
  expect(await refused.ended).toBe(1)
  expect(refused.said).toContain('Quit it first')

  // A restart of Vesk is not the world's end, and a kill of the script is.
  const [first] = practice.runs
  const old = page
  page = await practice.windowAfter(() => old.evaluate(() => void setTimeout(() => window.desktopBridge.restartApp())))
  await expect(page.getByTestId('nav-trees')).toContainText('Only practising')
  await practice.leaveBehind('')
  first!.child.kill('SIGKILL')
  await first!.ended
  expect(processesOf(practice.home)).toEqual([])

  let again!: ReturnType<Practice['run']>
  page = await practice.windowAfter(() => {
    again = practice.run()
  })
  expect(again.said).toContain('machines, models and figures are played')
  await expect(page.getByTestId('nav-trees')).toContainText('Only practising')
  await expect(page.getByTestId('nav-trees').getByText(PLAYED_CHAT)).toHaveCount(1)
  await practice.leaveBehind('process.on("SIGTERM", () => {})')
  again.child.kill('SIGTERM')
  await once(again.child, 'exit')
  expect(processesOf(practice.home)).toEqual([])

  vesk.write('world/home/Projects/mine.txt', 'Made here')
  page = await practice.windowAfter(() => practice.run('--reset'))
  await expect(page.getByTestId('nav-trees')).not.toContainText('Only practising')
  expect(existsSync(join(practice.home, 'Projects/mine.txt'))).toBe(false)
  await goTo(own, '/')
  await newChat(own, 'Still here')
})

test('a reset deletes no folder that is not a practice world', async ({ vesk, practice }) => {
  vesk.write('world/home/thesis.txt', 'Three years')
  const run = practice.run('--reset')
  expect(await run.ended).toBe(1)
  expect(run.said).toContain('is no practice world')
  expect(vesk.read('world/home/thesis.txt')).toBe('Three years')
})

test('a journey begins in the practice world, whose chats agree with its projects and go on', async ({ vesk }) => {
  await vesk.start({ isPractice: true })
  const page = await vesk.page()
  const sidebar = page.getByTestId('nav-trees')
  await expect(sidebar).toContainText('garden-notes')
  await sidebar.getByText(PLAYED_CHAT).click()
  await expect(chat(page)).toContainText('Three croissants now cost 5.70')
  expect(vesk.read('Projects/corner-bakery/src/basket.js')).toContain('return cents / 100')
  await say(page, 'Thank you')
  await expect(chat(page)).toContainText('I read “Thank you”')

  await goTo(page, '/sessions')
  await page.getByRole('button', { name: 'Share encrypted Nostr link' }).first().press('Enter')
  await expect(page.getByRole('dialog')).toBeVisible()
})

test('a provider that the engine cannot reach says so wherever it could be set up', async ({ vesk }) => {
  const reason = 'This engine does not speak the API of Amazon Bedrock.'
  await vesk.start({ isFirstRun: true, settings: { edition: 'standard' } })
  const page = await vesk.page()
  await page.getByTestId('onboarding-connect-provider').click()
  await page.keyboard.type('bedrock')
  await page.keyboard.press('Enter')
  const form = page.getByTestId('onboarding-provider-form')
  await expect(form).toContainText(reason)
  await expect(form.locator('input')).toHaveCount(0)
  await page.getByTestId('onboarding-use-practice').click()
  await page.getByTestId('onboarding-start').click()

  for (const [path, card] of [
    ['/quorvane-swarm?tab=cloud', 'cloud-provider'],
    ['/configure-providers', 'provider-card'],
  ] as const) {
    await goTo(page, path)
    await expect(page.getByTestId(`${card}-aws_bedrock`)).toContainText(reason)
    await expect(page.getByTestId(`${card}-aws_bedrock`).getByRole('button')).toHaveCount(0)
    await expect(page.getByTestId(`${card}-openai`).getByRole('button')).toBeVisible()
  }
})
