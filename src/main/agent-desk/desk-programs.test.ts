import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { programsOf } from './desk-programs.ts'

let dir: string
const files = {
  'check.sh': 'cd "$(dirname "$0")/lib" && . ./say.sh\ncat ../inbox.txt',
  'lib/say.sh': 'say() { echo "$1"; }',
  check: 'exit 3',
  closed: '',
  'inbox.txt': 'Ann: hello',
  'my tools/look.sh': 'true',
  'scripts/inbox.py': 'from mail.box import read\nimport common, json\nopen("state.json")',
  'scripts/common.py': '',
  'scripts/mail/box.py': '',
  'scripts/state.json': '{}',
  'scripts/other.py': '',
  'poll.mjs': 'import { read } from "./lib/read.mjs"\nrequire("./lib/old")',
  'lib/read.mjs': '',
  'lib/old.mjs': '',
  tool: 'true',
}
beforeAll(() => {
  dir = mkdtempSync(join(tmpdir(), 'desk-programs-'))
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(dir, name)), { recursive: true })
    writeFileSync(join(dir, name), text)
  }
  chmodSync(join(dir, 'tool'), 0o755)
})
afterAll(() => rmSync(dir, { recursive: true }))

it.each([
  ['./check.sh', ['./check.sh', './lib/say.sh']],
  ['sh -e check && echo "done"', ['./check']],
  ['bash -c "if ! ./check; then exit 3; fi"', ['./check']],
  ['timeout 60 ./tool', ['./tool']],
  ['HOOK=./check.sh other', ['./check.sh', './lib/say.sh']],
  ['sh "my tools/look.sh"', ['./my tools/look.sh']],
  ['sh my\\ tools/look.sh', ['./my tools/look.sh']],
  ['cd scripts && python3 inbox.py', ['./scripts/inbox.py', './scripts/mail/box.py', './scripts/common.py']],
  ['python3 -m scripts.other', ['./scripts/other.py']],
  ['node poll.mjs', ['./poll.mjs', './lib/read.mjs', './lib/old.mjs']],
  // These only read.
  ['test ! -f closed || exit 3', []],
  ['cat inbox.txt "closed" | grep check', []],
  ['./tool inbox.txt closed >> inbox.txt', ['./tool']],
  ['curl https://notes.example/check.sh -T {file}', []],
  ['cat {file} >> closed', []],
])('finds what a command of a desk runs: %s', (command, paths) => {
  expect([...programsOf([command], dir).keys()]).toEqual(paths)
})

it('follows a path from the home folder', () => {
  expect([...programsOf([`sh ~/${relative(homedir(), dir)}/tool`], dir).keys()]).toEqual(['./tool'])
})

it('is done soon with a text that names much, or nothing to its end', () => {
  const texts = [
    '"a '.repeat(2 ** 18),
    '${a'.repeat(2 ** 18),
    Array.from({ length: 2 ** 17 }, (_, n) => `a${n}`).join(' '),
  ]
  for (const text of texts) expect(programsOf([text], dir).size).toBe(0)
}, 30_000)
