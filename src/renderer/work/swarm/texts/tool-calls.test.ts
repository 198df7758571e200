import { describe, expect, it } from 'vitest'
import { classifyToolCall } from './classify-tool-call.ts'
import { callRowKeys, splitLaneCalls, toolCallCountText } from './lane-calls.ts'

describe('a tool call', () => {
  it.each([
    ['write', 'src/settings.json', 'write', 'Wrote src/settings.json'],
    ['developer__Text_Editor', 'somewhere', 'edit', 'Edited a file'],
    ['developer__shell', 'cd app && npm test', 'test', 'Ran the tests'],
    ['bash', 'tsc -p .', 'build', 'Built the project'],
    ['bash', 'python3 -m app', 'run', 'Ran the program'],
    ['bash', ' head notes/Plan.md', 'read', 'Read notes/Plan.md'],
    ['bash', 'lsof', 'terminal', 'Ran a shell command'],
    ['bash', 'rg makeup', 'search', 'Searched the code'],
    ['Fetch', '', 'tool', 'fetch'],
    [undefined, undefined, 'tool', 'tool call'],
  ])('named %s with the arguments "%s" is described as $3', (name, summary, icon, action) =>
    expect(classifyToolCall({ name, summary })).toMatchObject({ icon, action }),
  )

  it.each([
    ['is pending while it is running', null, '', 'pending', 'running…'],
    [
      'counts as having run nothing if no tests were collected',
      true,
      'collected 0 items',
      'ran-nothing',
      'exit 0, but the output shows nothing ran',
    ],
    [
      'counts as having run nothing if its output contradicts the exit code 0',
      true,
      'Command exited with code: 2',
      'ran-nothing',
      'exit 0, but the output shows nothing ran',
    ],
    ['is successful if its command exited with code 0', true, 'Command exited with code 0', 'ok', 'done'],
    [
      'is malformed if a required field is missing',
      false,
      'Missing field `path`',
      'malformed',
      'malformed call — missing a required argument; Vesk retries',
    ],
    [
      'says that a file is missing if its command did not find the file',
      false,
      'ls: no such file or directory',
      'app-error',
      'a referenced file/target is not there yet',
    ],
    [
      'says that a test failed',
      false,
      'Test result: FAILED. 1 passed',
      'app-error',
      'found a failing test/check — iterating',
    ],
    [
      'treats a compiler error like a failed test',
      false,
      'error[E0308]',
      'app-error',
      'found a failing test/check — iterating',
    ],
    [
      'reports an error even if its command printed nothing',
      false,
      '',
      'app-error',
      'the command reported an error — the worker is iterating',
    ],
  ])('%s', (_, ok, result, kind, outcome) =>
    expect(classifyToolCall({ name: 'bash', ok, result })).toMatchObject({ kind, outcome }),
  )
})

describe('the tool calls of a task', () => {
  const running = { id: 'b', name: 'bash', summary: 'make', ok: null }
  const done = (id: string) => ({ id, name: 'write', ok: true })

  it('are split into completed and running calls as the engine reports them', () => {
    expect(splitLaneCalls([done('a'), running])).toMatchObject({
      completed: [{ id: 'a' }, { id: 'b' }],
      tallies: { ok: 1, pending: 1 },
    })
    const split = splitLaneCalls([done('a'), running, done('c')], [{ id: 'c', tool: 'write' }])
    expect(split).toMatchObject({ completed: [{ id: 'a' }], running: [{ id: 'c' }], tallies: { ok: 1, pending: 1 } })
    expect(toolCallCountText(2, 12, split.tallies)).toBe('last 2 of 12 tool calls · 1 ok · 1 running')
  })

  it('keep their keys when older calls leave the list', () => {
    const keys = (calls: object[], total: number) => callRowKeys(calls, total).map(({ key }) => key)
    expect(keys([done('a'), done('b'), running, running], 10)).toEqual([
      '#9',
      '#10',
      'pending:0:bash:make',
      'pending:1:bash:make',
    ])
    expect(keys([done('b'), done('c')], 11)).toEqual(['#10', '#11'])
  })
})
