import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { VevevManifest } from '../../shared/agent-desk/desk-records.ts'
import { listShownVariables, readDeskReach } from './desk-reach.ts'
import { findChangedFingerprints } from './desk-registry.ts'
import { lureGit } from './luring-repository.fixture.ts'

let dir: string
const git = (...words: string[]) => execFileSync('git', words, { cwd: dir, encoding: 'utf8' }).trim()
function put(name: string, text: string) {
  mkdirSync(dirname(join(dir, name)), { recursive: true })
  writeFileSync(join(dir, name), text)
}
const marksOf = (env_file: string, desk = '.') => readDeskReach({ env_file }, join(dir, desk)).marks

beforeEach(() => {
  dir = realpathSync(mkdtempSync(join(tmpdir(), 'reach-')))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

it('doesn’t let git start programs that the configuration of a desk’s folder names', () => {
  lureGit(dir, `touch ${dir}/ran`)
  put('.env', 'WHO=Ann')
  marksOf('.env')

  // Git accepts any folder with the right files as a repository, so a clone may contain one under another name.
  git('config', 'core.bare', 'true')
  renameSync(join(dir, '.git'), join(dir, 'keys'))
  put('keys/.env', 'WHO=Ann')
  marksOf('keys/.env')
  expect(existsSync(join(dir, 'ran'))).toBe(false)
  git('init', '--quiet')
  git('add', 'keys/.env')
  expect(marksOf('keys/.env')).toHaveProperty('./keys/.env')
})

it('never runs a program called git that lies in the desk’s folder', () => {
  git('init', '--quiet')
  put('.env', 'WHO=Ann')
  put('git', `#!/bin/sh\ntouch ${dir}/ran`)
  chmodSync(join(dir, 'git'), 0o755)
  vi.stubEnv('PATH', `.:${process.env.PATH}`)
  const marks = marksOf('.env')
  vi.unstubAllEnvs()
  expect([existsSync(join(dir, 'ran')), Object.keys(marks)]).toEqual([false, ['env_file']])
})

it('lists unusual files that a desk is configured to write, and notices a changed configuration', () => {
  const reach = (manifest: VevevManifest) => {
    const { files, marks } = readDeskReach(manifest, dir)
    return { files, mark: marks.files }
  }
  const usual = { charter: 'CHARTER.md', scratchpad: 'SCRATCHPAD.md', pending: 'PENDING.md', ledger: 'DAILY-LOG.md' }
  put('.env', 'WHO=Ann')
  for (const manifest of [{}, usual, { env_file: '.env' }]) expect(reach(manifest)).toEqual({ files: [] })
  expect(reach({ ...usual, scratchpad: '.git/config' }).files).toEqual(['scratchpad: .git/config'])
  expect(reach({ ledger: 'a.md' }).mark).not.toBe(reach({ ledger: 'b.md' }).mark)

  // Strangers can influence the files that a desk writes, by sending it something.
  symlinkSync('.swarm/vevev/notes', join(dir, 'link.env'))
  symlinkSync('link.env', join(dir, 'chain.env'))
  expect(reach({ env_file: 'chain.env' }).files).toEqual(['env_file: ./.swarm/vevev/notes'])
  for (const env_file of ['link.env', 'chain.env', '.swarm/vevev/notes']) {
    put('.swarm/vevev/notes', 'PATH=bin')
    const before = reach({ env_file })
    expect(before.files).toEqual(['env_file: ./.swarm/vevev/notes'])
    put('.swarm/vevev/notes', 'PATH=other')
    expect(reach({ env_file }).mark).not.toBe(before.mark)
  }

  // The file may be in a linked cloud folder, and temporarily missing.
  put('cloud/keys', 'WHO=Ann')
  symlinkSync('cloud', join(dir, 'drive'))
  symlinkSync('drive/keys', join(dir, 'far.env'))
  const before = reach({ env_file: 'far.env' })
  rmSync(join(dir, 'cloud/keys'))
  expect([before.files, reach({ env_file: 'far.env' })]).toEqual([['env_file: ./cloud/keys'], before])
})

it('lists which of the folders that a desk writes to are symbolic links', () => {
  const reach = (folder = dir) => {
    const { links, marks } = readDeskReach({ ledger: 'notes/2026/log.md', scratchpad: 'plan.md' }, folder)
    expect('links' in marks).toBe(links.length > 0)
    return links
  }
  expect(reach()).toEqual([])
  put('notes/2026/log.md', '')
  put('mine/vevev/state.json', '{}')
  // Links in place of documents are harmless, because the desk replaces them when it writes. The desk itself may also
  // be reached through a link.
  symlinkSync('mine/vevev/state.json', join(dir, 'plan.md'))
  symlinkSync(dir, join(dir, 'desk'))
  expect([reach(), reach(join(dir, 'desk'))]).toEqual([[], []])

  rmSync(join(dir, 'notes'), { recursive: true })
  for (const [name, target] of Object.entries({
    notes: '.',
    2026: 'mine',
    '.swarm': 'mine',
    'mine/vevev/ticks': '/gone',
  }))
    symlinkSync(target, join(dir, name))
  const ticks = relative(dir, '/gone')
  const links = ['.swarm: ./mine', `.swarm/vevev/ticks: ${ticks}`, 'notes: .', 'notes/2026: ./mine']
  expect(reach()).toEqual(links)
})

it('recognizes that git tracks an environment file even if its name differs in case', () => {
  git('init', '--quiet')
  put('keys/:(top).ENV', 'WHO=Ann')
  git('--literal-pathspecs', 'add', 'keys/:(top).ENV')
  put('Keys/:(top).env', 'WHO=Bob')
  expect(marksOf('Keys/:(top).env')).toHaveProperty('./Keys/:(top).env')
})

it('watches an environment file for changes if git can’t say whether the file is tracked', () => {
  put('.env', 'WHO=Ann')
  expect(marksOf('.env')).not.toHaveProperty('./.env')
  put('.git', 'gitdir: gone')
  expect(marksOf('.env')).toHaveProperty('./.env')
})

it('doesn’t report unchanged variables as changed if an older Vesk saved their fingerprint', () => {
  put('shared.env', 'WHO=Ann')
  mkdirSync(join(dir, 'desk'))
  git('init', '--quiet')
  git('add', 'shared.env')
  const marks = marksOf('../shared.env', 'desk')
  const { '../shared.env': mark = '', ...others } = marks
  expect(findChangedFingerprints(marks, marks)).toEqual([])
  expect(findChangedFingerprints({ ...others, './../shared.env': mark }, marks)).toEqual([])
  expect(findChangedFingerprints({ ...others, './../shared.env': 'other' }, marks)).toEqual(['../shared.env'])
  // A file with variables may be called “guard”. Its fingerprint must not count as that of the guard command.
  expect(findChangedFingerprints({ './guard': mark }, { guard: mark })).toEqual(['guard'])
})

it('masks secrets when showing an environment file, or says why the file can’t be read', () => {
  put('.env', 'PATH=./bin:/bin\nGIT_ASKPASS=./ask\nAPI_KEY=abc\nSMTP_PASS=abc')
  const shown = ['PATH=./bin:/bin', 'GIT_ASKPASS=./ask', 'API_KEY=•••', 'SMTP_PASS=•••']
  expect(listShownVariables(join(dir, '.env'))).toEqual(shown)
  expect(listShownVariables(join(dir, 'gone.env'))).toEqual([])
  // Fingerprints that are already stored contain exactly these sentences.
  expect(listShownVariables(dir)).toEqual(['It cannot be shown.'])
  put('.env', `PATH=./bin\n${'\n'.repeat(2 ** 20)}`)
  const long = listShownVariables(join(dir, '.env'))
  expect(long).toEqual([expect.stringMatching(/^It is too long to be shown\. Its fingerprint: [0-9a-f]{64}$/)])
  put('.env', `PATH=/bin\n${'\n'.repeat(2 ** 20)}`)
  expect(listShownVariables(join(dir, '.env'))).not.toEqual(long)
})
