import type { Page } from '@playwright/test'
import { type Reply, startCompatibleServer } from '../stand-ins/engine/compatible-server'
import { expect, test, type Vesk } from './vesk'
import { chat, goTo, say } from './window'

const KEY = 'sk-own-and-secret'
const CONFIG = '.config/quorvane-agent'
const sdk = `${process.cwd()}/node_modules/@modelcontextprotocol/sdk/dist/esm/server`

/** An extension that counts the bees of a garden. */
const BEES = `
import { McpServer } from '${sdk}/mcp.js'
import { StdioServerTransport } from '${sdk}/stdio.js'
const server = new McpServer({ name: 'bees', version: '1' })
server.registerTool('count', { description: 'Counts bees' }, () => ({ content: [{ type: 'text', text: '41 bees' }] }))
await server.connect(new StdioServerTransport())`

const button = (page: Page, name: string) => chat(page).getByRole('button', { name, exact: true })

/** A chat with a model on this computer, which says what it is told to. */
async function chatWithOwnModel(vesk: Vesk, replies: Reply[]) {
  const server = await startCompatibleServer(() => replies.shift() ?? { text: 'That is all.' }, { key: KEY })
  const endpoint = {
    engine: 'openai_compatible',
    displayName: 'Garden',
    apiUrl: server.url,
    models: ['tiny'],
    requiresAuth: true,
  }
  const extensions = {
    developer: { enabled: true, type: 'builtin', name: 'developer' },
    bees: { enabled: true, type: 'stdio', name: 'bees', cmd: process.execPath, args: [`${vesk.home}/bees.mjs`] },
  }
  const settings = { MARLO_PROVIDER: 'custom_garden', MARLO_MODEL: 'tiny', MARLO_MODE: 'smart_approve', extensions }
  await vesk.start({
    files: {
      'bees.mjs': BEES,
      'garden/plan.md': '# Garden\n\nRoses along the wall.\n',
      [`${CONFIG}/config.yaml`]: JSON.stringify({ ...settings, MARLO_TELEMETRY_ENABLED: false }),
      [`${CONFIG}/secrets.yaml`]: `CUSTOM_GARDEN_API_KEY: ${KEY}\n`,
      [`${CONFIG}/custom_providers/custom_garden.json`]: JSON.stringify(endpoint),
    },
    args: ['--dir', `${vesk.home}/garden`],
  })
  const page = await vesk.page()
  await goTo(page, '/pair?newSession=1')
  return { page, server }
}

test('a model of one’s own answers word by word, and can be stopped', async ({ vesk }) => {
  const long = { thoughts: 'A long song, then.', text: `${'la '.repeat(400)}end`, pauseMs: 30 }
  const { page, server } = await chatWithOwnModel(vesk, [{ text: 'Good morning.' }, long])
  await say(page, 'Hello')
  await expect(chat(page)).toContainText('Good morning.')

  await say(page, 'Sing')
  await expect(chat(page)).toContainText('la la la')
  await button(page, 'Stop').click()
  await expect(chat(page).getByTestId('stopped-turn-line')).toContainText('You stopped this answer')
  await expect.poll(() => server.asked.at(-1)!.isGivenUp()).toBe(true)
  await expect(chat(page)).not.toContainText('end')
  server.stop()
})

test('a model of one’s own works on the files of the project and with an extension', async ({ vesk }) => {
  const edit = (input: object) => ({ name: 'developer__text_editor', input })
  const view = edit({ command: 'view', path: 'plan.md' })
  const replace = edit({ command: 'str_replace', path: 'plan.md', old_str: 'Roses', new_str: 'Lavender' })
  const { page, server } = await chatWithOwnModel(vesk, [
    { calls: [view] },
    // More than fits into the window, and the first one has to be allowed.
    { calls: [replace, ...Array(30).fill(view)] },
    { calls: [{ name: 'bees__count', input: {} }] },
    { text: 'The bees like it.' },
  ])
  await say(page, 'Plant lavender')
  const cards = chat(page).getByTestId('tool-call-card')
  await expect(cards.nth(1)).toContainText('Waiting for you')
  await expect(cards).toHaveCount(32)
  await expect(button(page, 'Allow Once')).toBeInViewport({ ratio: 1 })
  expect(vesk.read('garden/plan.md')).toContain('Roses')
  await button(page, 'Allow Once').click()
  await expect(cards.nth(32)).toContainText('Waiting for you')
  await expect(button(page, 'Allow Once')).toBeInViewport({ ratio: 1 })
  await button(page, 'Allow Once').click()
  await expect(chat(page)).toContainText('The bees like it.')

  expect(vesk.read('garden/plan.md')).toBe('# Garden\n\nLavender along the wall.\n')
  expect(server.asked.map(({ last }) => last)).toEqual([
    'Plant lavender',
    '# Garden\n\nRoses along the wall.\n',
    '# Garden\n\nLavender along the wall.\n',
    '41 bees',
  ])
  await page.getByRole('button', { name: 'Show the files this chat changed — 1 file' }).click()
  const file = page.getByTestId('changes-rail-file')
  await expect(file.getByTestId('diff-line-add')).toContainText('Lavender along the wall.')
  await expect(file.getByTestId('diff-line-del')).toContainText('Roses along the wall.')
  expect(vesk.log).not.toContain(KEY)
  server.stop()
})
