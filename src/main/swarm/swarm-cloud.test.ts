import { beforeEach, expect, it, vi } from 'vitest'

const run = vi.hoisted(() => vi.fn())
vi.mock('electron', () => ({ app: { isPackaged: false } }))
vi.mock('../backend/engine-binary', () => ({ resolveEngineBinary: () => '/engine/qva' }))
vi.mock('../backend/engine-command', () => ({ runEngineCommand: run }))
const { runSwarmCloudCommand } = await import('./swarm-cloud.ts')

beforeEach(() => void run.mockReset())

it.each<[string, unknown]>([
  ['--help', ['models', '--json']],
  ['openai', ['key', 'a-secret']],
  ['openai', ['models', '--json', '--more']],
  ['openai', ['rm', '--all']],
  ['openai', ['rm', '']],
  ['openai', ['add', '-x', '--weight', '2']],
  ['openai', ['add', 'gpt', '--weight', '-2']],
  ['openai', 'rm gpt'],
])('refuses the disallowed engine command "swarm cloud %s" with the arguments %j', async (family, words) => {
  const outcome = await runSwarmCloudCommand(family, words as string[])
  expect(outcome).toEqual({ ok: false, stdout: '', stderr: '', error: expect.not.stringContaining('a-secret') })
  expect(run).not.toHaveBeenCalled()
})

it('changes the pool of models one command at a time, but lists models immediately', async () => {
  let endFirst = (_outcome: object) => {}
  run.mockReturnValueOnce(new Promise((resolve) => (endFirst = resolve))).mockResolvedValue({ ok: true })
  const changes = [
    runSwarmCloudCommand('openrouter', ['add', 'acme/a:free', '--weight', '2']),
    runSwarmCloudCommand('openrouter', ['rm', 'acme/b']),
  ]
  await vi.waitFor(() => expect(run).toHaveBeenCalled(), 20_000)
  await runSwarmCloudCommand('zai', ['models', '--json'])
  endFirst({ ok: false })
  expect(await Promise.all(changes)).toEqual([{ ok: false }, { ok: true }])
  expect(run.mock.calls.map(([, words]) => words.join(' '))).toEqual([
    'swarm cloud openrouter add acme/a:free --weight 2',
    'swarm cloud zai models --json',
    'swarm cloud openrouter rm acme/b',
  ])
})
