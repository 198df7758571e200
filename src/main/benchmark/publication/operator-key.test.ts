import { readFileSync, statSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { BENCHMARK_BOARD_URL } from '../../../shared/addresses.ts'

vi.mock('../folders', () => import('../folders.fixture.ts'))

import { inOwnFolder } from '../folders.fixture.ts'
import { surroundings } from '../surroundings.ts'
import { operatorKeyStatus, readOperatorKey, setOperatorKey, takeOperatorKeyFromEnvironment } from './operator-key.ts'

const turned = (text: string) => [...text].reverse().join('')
const keychain = {
  encryptString: (text: string) => Buffer.from(turned(text)),
  decryptString: (sealed: Buffer) => turned(sealed.toString()),
}

beforeEach(() => {
  surroundings.keychain = () => keychain
  takeOperatorKeyFromEnvironment({})
  setOperatorKey('')
})

test('a key is stored by a keychain alone, and removed by an empty text', () => {
  expect(setOperatorKey('')).toEqual({ ok: true, saved: false })
  expect(setOperatorKey('k'.repeat(257))).toEqual({
    ok: false,
    error: 'An operator key is at most 256 characters.',
  })
  expect(setOperatorKey(`  secret-${'k'.repeat(249)} `)).toEqual({ ok: true, saved: true })
  const keyFile = inOwnFolder('records/operator-key.bin')
  expect(readFileSync(keyFile, 'utf8')).not.toContain('secret')
  expect(statSync(keyFile).mode & 0o777).toBe(0o600)
  expect(readOperatorKey(BENCHMARK_BOARD_URL).key).toHaveLength(256)

  surroundings.keychain = () => undefined
  expect(operatorKeyStatus()).toEqual({ saved: true, available: false })
  expect(setOperatorKey('another')).toMatchObject({ ok: false })
  expect(readOperatorKey(BENCHMARK_BOARD_URL)).toEqual({
    key: null,
    problem: 'keychain encryption is not available',
  })
  expect(setOperatorKey(' ')).toEqual({ ok: true, saved: false })
  expect(readOperatorKey(BENCHMARK_BOARD_URL)).toEqual({ key: null })
})

test('the saved key goes to the built-in board alone', () => {
  const elsewhere = [
    'https://board.example/api/benchmark-runs',
    'http://www.quorvane.example/',
    'http://127.0.0.1:1/',
    '',
  ]
  for (const board of elsewhere) expect(readOperatorKey(board)).toEqual({ key: null })
  setOperatorKey('saved')
  expect(readOperatorKey(BENCHMARK_BOARD_URL)).toEqual({ key: 'saved' })
  for (const board of elsewhere)
    expect(readOperatorKey(board)).toEqual({ key: null, problem: "the board's address has changed" })
})

test("the environment's key is taken out of it, comes first, and travels in no clear", () => {
  const env = { QUORVANE_BENCH_OPERATOR_KEY: ' given ', PATH: '/bin' }
  setOperatorKey('saved')
  takeOperatorKeyFromEnvironment(env)
  expect(env).toEqual({ PATH: '/bin' })
  for (const board of [BENCHMARK_BOARD_URL, 'https://board.example/', 'http://localhost:8080/'])
    expect(readOperatorKey(board)).toEqual({ key: 'given' })
  expect(readOperatorKey('http://board.example/').key).toBeNull()
})

test('a key that no header can carry is not quoted by anything', () => {
  setOperatorKey('clé\nsecret')
  const { key, problem } = readOperatorKey(BENCHMARK_BOARD_URL)
  expect(key).toBeNull()
  expect(problem).not.toContain('secret')
})
