import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { namesFileIn } from './named-files.ts'

const root = realpathSync(mkdtempSync(join(tmpdir(), 'vesk-named-')))
const clone = join(root, 'clone')
for (const path of [
  'clone/server.py',
  'clone/bin/mill.mjs',
  'clone/docker/Dockerfile',
  'mill.mjs',
  'tools/server.py',
]) {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), '')
}
afterAll(() => rmSync(root, { recursive: true }))

it.each([
  [true, 'uv run server.py', null],
  [true, 'uv run --directory . mill', null],
  [true, 'node --import=./bin/mill.mjs', null],
  [true, './bin/mill.mjs', null],
  [true, 'node ../mill.mjs', null],
  [true, 'node .', null],
  [true, 'npm start', 'bin'],
  [true, `node ${clone}/bin/mill.mjs`, null],
  [true, 'python server.py', clone],
  [false, 'node bin/other.mjs', null],
  [false, 'python server.py', join(root, 'tools')],
  [false, `node ${root}/mill.mjs`, null],
  [false, 'npx -y @mill/server@1.2.0 --port 8080', null],
  [false, 'npx -y mill-server . bin ./docker', null],
  [false, 'docker run --rm -i docker', null],
  [false, `mill --header Bearer:${'a'.repeat(300)} server.py/x`, null],
  [false, 'docker run --rm -i mill/server', null],
  [false, 'uvx mill-server https://mill.example/server.py', null],
])('answers %s whether the folder holds a file that "%s" names, started in %s', (isNamed, line, cwd) => {
  const [cmd = '', ...args] = line.split(' ')
  expect(namesFileIn(clone, [{ cmd, args, cwd }])).toBe(isNamed)
})

it('looks at every command, and into one that is an argument', () => {
  expect(namesFileIn(clone, [{ cmd: 'uvx' }, { cmd: 'sh', args: ['-c', 'cd /tmp; "./bin/mill.mjs"'] }])).toBe(true)
})
