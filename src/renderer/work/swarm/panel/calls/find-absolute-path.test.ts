import { expect, it } from 'vitest'
import { findAbsolutePath } from './find-absolute-path.ts'

it.each([
  ['cat /work/app/main.py:12,', '/work/app/main.py:12'],
  ['pytest "/work/my app/tests"', '/work/my'],
  ['node --out=/tmp/build (see /work/a.ts).', '/tmp/build'],
  ['npm test && ls / && cd /srv', '/srv'],
])('finds in the command “%s” the first absolute path, up to a space: %s', (summary, path) => {
  expect(findAbsolutePath(summary)).toBe(path)
})

it.each(['cat src/app/main.py', 'curl https://example.com/a/b', 'npm test'])(
  'finds no absolute path in the command “%s”',
  (summary) => expect(findAbsolutePath(summary)).toBeNull(),
)
