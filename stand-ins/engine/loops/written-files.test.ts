import { expect, test } from 'vitest'
import type { Session } from '../world/sessions.ts'
import { filesWrittenSince, haveCommandsChangedFiles } from './written-files.ts'

const result = (messageId: string, text: string, marlo: object = {}) => ({
  messageId,
  created: 0,
  update: {
    sessionUpdate: 'tool_call_update',
    content: [{ type: 'content', content: { type: 'text', text } }],
    _meta: { marlo },
  },
})
const wroteTo = (path: string) => ({ fileDiff: { path } })
const sessionOf = (entries: object[]) => ({ peek: () => entries, facts: { cwd: '/garden' } }) as unknown as Session

test('files of the editor and of the documents extension count, and those before the message do not', () => {
  const session = sessionOf([
    result('before', 'Wrote it.', wroteTo('/garden/old.md')),
    result('tick', 'Wrote it.', wroteTo('/garden/NOW.md')),
    result('tick', 'Saved /garden/beds of 2026.xlsx with 3 sheets\n\nA remark'),
    result('tick', 'Nothing was Saved /garden/no.pdf'),
  ])
  expect(filesWrittenSince(session, 'tick')).toEqual(['NOW.md', 'beds of 2026.xlsx'])
})

test.each([
  ['a file of the folder', true, '/garden/speech.md'],
  ['the state file', false, '/garden/NOW.md'],
  ['a file elsewhere', false, '/elsewhere/test.log'],
])('a command has worked when it changed a file: %s', (_, isWork, path) => {
  const session = sessionOf([
    result('before', 'It ended well.', { wrote: ['/garden/old.md'] }),
    result('tick', 'It ended well.', { wrote: [path] }),
  ])
  expect(haveCommandsChangedFiles(session, 'tick', 'NOW.md')).toBe(isWork)
})
