import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { connect } from 'node:net'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, it, test, vi } from 'vitest'

vi.mock('../folders', () => import('../folders.fixture.ts'))

import { inOwnFolder } from '../folders.fixture.ts'
import { changeSessionIndex } from '../ledger/session-index.ts'
import type { BenchmarkSessionRow } from '../ledger/session-rows.ts'
import { type ActiveBenchmarkRun, runState } from '../run-state.ts'
import {
  type ControllerDesktopEnv,
  closeDesktopControllerSocket,
  ensureDesktopControllerSocket,
} from './desktop-controller-socket.ts'
import { completeUtf8Length } from './log-slice.ts'
import { assertLogStillRegistered } from './registered-log.ts'

let env: ControllerDesktopEnv['env']
beforeAll(async () => {
  env = (await ensureDesktopControllerSocket())!.env
})
afterAll(() => {
  closeDesktopControllerSocket()
  expect(existsSync(dirname(env.MARLO_CONTROLLER_DESKTOP_SOCKET))).toBe(false)
})
afterEach(() => {
  runState.activeBenchmarkRun = null
})

interface Answer {
  ok: boolean
  result: { checkpoint_id: string; next: number }
  error?: { code: string; message: string }
}

/** Sends text, and signals that nothing more will follow. */
const send = (text: string): Promise<Answer> =>
  new Promise((resolve, reject) => {
    let answer = ''
    const socket = connect(env.MARLO_CONTROLLER_DESKTOP_SOCKET, () => socket.end(text))
    socket.on('data', (piece) => {
      answer += piece
    })
    socket.once('error', reject).once('close', () => resolve(JSON.parse(answer)))
  })

const requestOf = (method: string, params: object, secret = env.MARLO_CONTROLLER_DESKTOP_SECRET) =>
  `${JSON.stringify({ secret, method, params })}\n`
const ask = (method: string, params: object) => send(requestOf(method, params))
const refusal = async (method: string, params: object) => {
  const { error } = await ask(method, params)
  return [error?.code, error?.message]
}

const startedAt = '2026-12-26T10:00:00.000Z'
const slotDir = () => inOwnFolder('work/runs/build/swarm-3node-r0')
const launch = () => ({ started_at: startedAt, slot_dir: slotDir(), run_id: 'tides' })
const logPath = () => join(slotDir(), 'run.jsonl')

function addRow(log: string, changes: Partial<BenchmarkSessionRow> = {}) {
  const row: BenchmarkSessionRow = {
    ...{ runId: 'tides', scorerVersion: 'sb-7.2', startedAt, outcome: 'running', nodes: 3 },
    ...{ slot: true, slotDir: slotDir() },
    ...changes,
  }
  changeSessionIndex((rows) => [...rows, row])
  mkdirSync(slotDir(), { recursive: true })
  writeFileSync(logPath(), log)
  return row
}

function setActive(changes: object = {}) {
  runState.activeBenchmarkRun = {
    ...{ runId: 'tides', startedAt, workdir: slotDir(), phase: 'build', lastLine: null, cancelled: false },
    ...{ child: { exitCode: null, signalCode: null }, tray: { model: null, rescore: false } },
    ...changes,
  } as unknown as ActiveBenchmarkRun
}

const line = (event: string, fields: object = {}) => `${JSON.stringify({ event, run_id: 'tides', ...fields })}\n`

test('rejects requests without the secret, and requests that are malformed or too large', async () => {
  const { MARLO_CONTROLLER_DESKTOP_SOCKET: path, MARLO_CONTROLLER_DESKTOP_SECRET: secret } = env
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(statSync(dirname(path)).mode & 0o777).toBe(0o700)
  expect(await ask('benchmark.catalog', {})).toEqual({ ok: true, result: { sessions: [], active: null } })

  const request = requestOf('benchmark.catalog', {})
  for (const [text, code, message] of [
    [requestOf('benchmark.catalog', {}, 'f'.repeat(secret.length)), 'unauthorized', 'Desktop authentication failed'],
    [requestOf('benchmark.catalog', {}, 'short'), 'unauthorized', 'Desktop authentication failed'],
    [request + request, 'bad_request', 'One request per connection is required'],
    ['x'.repeat(70_000), 'request_too_large', 'Desktop request exceeds the transport limit'],
    ['{"secret"\n', 'unavailable', 'Desktop benchmark operation failed'],
    [requestOf('benchmark.delete', {}), 'unsupported_method', 'Desktop method is not supported'],
    [requestOf('constructor', {}), 'unsupported_method', 'Desktop method is not supported'],
  ] as const)
    expect(await send(text)).toEqual({ ok: false, error: { code, message } })
})

test('reports an error if the list of runs is damaged, instead of returning an empty list', async () => {
  mkdirSync(inOwnFolder('records'))
  writeFileSync(inOwnFolder('records/sessions.json'), '{"sessions":')
  expect(await refusal('benchmark.catalog', {})).toEqual(['unavailable', 'Desktop benchmark operation failed'])
})

it.each([
  ['all 4 bytes of a log text without accents', 'tide', 4],
  ['all 5 bytes of a log text that ends with a complete é', 'tidé', 5],
  ['only 3 bytes of a log text that ends inside an é', 'tid\xc3', 3],
  ['nothing of a log text that ends inside its first character', '\xe2\x82', 0],
  ['nothing of a log text that ends inside its first emoji', '\xf0\x9f\x8c', 0],
  ['nothing of an empty log text', '', 0],
])('sends %s', (_what, text, length) => {
  const bytes = text === 'tidé' ? Buffer.from(text) : Buffer.from(text, 'latin1')
  expect(completeUtf8Length(bytes)).toBe(length)
})

test('reads the log of a run in parts without splitting a character', async () => {
  const text = 'Höhe: 5 €'
  const size = Buffer.byteLength(text)
  addRow(text)
  const read = async (cursor: object) => (await ask('benchmark.log', { ...launch(), ...cursor })).result
  expect(await read({ from: 0 })).toEqual({ from: 0, next: size, data: text, done: true, activity_started_at: null })
  expect(await read({ tail_bytes: 2 })).toMatchObject({ from: size, next: size, data: '' })
  expect(await read({ from: 0, to: 2 })).toMatchObject({ next: 1, data: 'H', done: false })
  expect(await refusal('benchmark.log', { ...launch(), from: 2 })).toEqual([
    'invalid_cursor',
    'Benchmark log cursor splits a UTF-8 character',
  ])
  expect(await refusal('benchmark.log', { ...launch(), from: size + 1 })).toEqual([
    'invalid_cursor',
    'Benchmark log cursor is past EOF',
  ])
  expect(await refusal('benchmark.log', { ...launch(), from: 0, tail_bytes: 4 })).toEqual([
    'bad_request',
    'tail_bytes must name one bounded tail interval',
  ])

  // The last character is incomplete. While the run is active, the rest of it may still arrive.
  setActive()
  writeFileSync(logPath(), Buffer.from(text).subarray(0, -1))
  expect(await read({ from: 0 })).toMatchObject({ data: 'Höhe: 5 ', done: false })
})

test('refuses to read a log that links out of the run’s folder', async () => {
  const row = addRow('')
  writeFileSync(inOwnFolder('private'), 'secret')
  rmSync(logPath())
  symlinkSync(inOwnFolder('private'), logPath())
  expect(await refusal('benchmark.log', { ...launch(), from: 0 })).toEqual([
    'unavailable',
    'Benchmark log is outside its registered directory',
  ])
  changeSessionIndex((rows) => rows.map((each) => ({ ...each, slot: false })))
  expect(() => assertLogStillRegistered(row)).toThrow('Benchmark log moved; read the launch again')
})

test('accepts a user’s note only while the engine reads notes, and reports its delivery', async () => {
  addRow(line('run_started'))
  setActive()
  const command = { command_id: 'c1', run_id: 'tides', started_at: startedAt, activity_started_at: null }
  const note = { ...command, action: 'note', text: 'Mind the quay', device_id: 'phone' }
  const disabled = 'The benchmark note consumer is disabled or not yet known'
  expect(await refusal('benchmark.command', note)).toEqual(['consumer_policy_unavailable', disabled])
  appendFileSync(logPath(), line('levers_resolved', { levers: { user_notes: false } }))
  expect(await refusal('benchmark.command', note)).toEqual(['unsupported_action', disabled])
  appendFileSync(logPath(), line('user_notes_policy', { enabled: true, run_id: 'another' }))
  expect(await refusal('benchmark.command', note)).toEqual(['unsupported_action', disabled])
  appendFileSync(logPath(), line('user_notes_policy', { enabled: true }))
  expect((await ask('benchmark.catalog', {})).result).toMatchObject({
    sessions: [{ runId: 'tides', outcome: 'running', logActivityStartedAt: null }],
    active: { noteSupported: true, logBytes: statSync(logPath()).size },
  })
  expect(await refusal('benchmark.command', { ...note, run_id: 'ebb' })).toEqual([
    'stale_run',
    'The active benchmark launch changed',
  ])

  const { result } = await ask('benchmark.command', note)
  expect(result).toMatchObject({ state: 'waiting', reason: 'user_note_queued' })
  const inbox = join(slotDir(), '.swarm/inbox')
  expect(readdirSync(inbox)).toEqual([result.checkpoint_id])
  expect(JSON.parse(readFileSync(join(inbox, result.checkpoint_id), 'utf8'))).toEqual({
    ...{ text: 'Mind the quay', run_id: 'tides', device_id: 'phone', command_id: 'c1' },
    ...{ human_assisted: true, source: 'link_controller' },
  })

  const names = { command_id: 'c1', checkpoint_id: result.checkpoint_id, device_id: 'phone' }
  const receipt = { ...launch(), ...names, activity_started_at: null }
  const { result: waiting } = await ask('benchmark.receipt', { ...receipt, from: 0 })
  expect(waiting).toEqual({ state: 'waiting', next: statSync(logPath()).size })
  const end = (fields: object) => line('controller_note_outcome', { ...names, ...fields })
  appendFileSync(logPath(), end({ device_id: 'tablet', state: 'delivered' }) + end({ state: 'delivered' }))
  const next = statSync(logPath()).size
  expect((await ask('benchmark.receipt', { ...receipt, from: waiting.next })).result).toEqual({
    state: 'delivered',
    next,
  })
  appendFileSync(logPath(), end({ state: 'rejected', reason: 'user_notes_disabled' }))
  expect((await ask('benchmark.receipt', { ...receipt, from: next })).result).toMatchObject({
    state: 'rejected',
    reason: 'user_notes_disabled',
  })
  appendFileSync(logPath(), 'no event\n')
  expect(await refusal('benchmark.receipt', { ...receipt, command_id: 'c2', from: next })).toEqual([
    'invalid_receipt_event',
    'The owner event log contains an invalid complete event',
  ])
})

test('rejects notes for a benchmark of a single model', async () => {
  addRow('')
  setActive({ tray: { model: 'openai/gpt-5', rescore: false } })
  const note = { command_id: 'c1', run_id: 'tides', started_at: startedAt, activity_started_at: null, action: 'note' }
  expect(await refusal('benchmark.command', { ...note, text: 'x', device_id: 'phone' })).toEqual([
    'unsupported_action',
    'This benchmark has no live note consumer',
  ])
})
