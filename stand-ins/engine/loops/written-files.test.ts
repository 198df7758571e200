import { expect, test } from 'vitest'
import type { Session } from '../world/sessions.ts'
import { writtenIn } from './written-files.ts'

test('files of the editor and of the documents extension count, and those before the message do not', () => {
  const result = (messageId: string, text: string, path?: string) => ({
    messageId,
    created: 0,
    update: {
      sessionUpdate: 'tool_call_update',
      content: [{ type: 'content', content: { type: 'text', text } }],
      _meta: { marlo: path ? { fileDiff: { path } } : {} },
    },
  })
  const entries = [
    result('before', 'Wrote it.', '/garden/old.md'),
    result('tick', 'Wrote it.', '/garden/NOW.md'),
    result('tick', 'Saved /garden/beds of 2026.xlsx with 3 sheets\n\nA remark'),
    result('tick', 'Nothing was Saved /garden/no.pdf'),
  ]
  const session = { entries, facts: { cwd: '/garden' } } as unknown as Session
  expect(writtenIn(session, 'tick')).toEqual(['NOW.md', 'beds of 2026.xlsx'])
})
