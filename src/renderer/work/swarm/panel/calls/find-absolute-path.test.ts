import { expect, it } from 'vitest'
import { findAbsolutePath } from './find-absolute-path.ts'

it.each([
  ['cat /work/app/main.py:12,', '/work/app/main.py:12'],
  ['pytest "/work/my app/tests"', '/work/my'],
  ['node --out=/tmp/build (see /work/a.ts).', '/tmp/build'],
  ['npm test && ls / && cd /srv', '/srv'],
  ['cat src/app/main.py', null],
  ['curl https://example.com/a/b', null],
  ['npm test', null],
])('finds the absolute path, if any, in the command "%s"', (summary, path) => {
  expect(findAbsolutePath(summary)).toBe(path)
})
