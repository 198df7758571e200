import { expect, test } from 'vitest'
import { SPLIT_RECORD_PREFIX } from '../../../shared/engine-phrases.ts'
import { parseSplitRecord, readSplitRecord } from './split-record.ts'

const record = {
  state: 'failed',
  turnStartedMs: 5,
  modelId: null,
  nodes: [],
  configNodes: ['This Mac', 'Studio'],
  events: [{ atMs: 7, kind: 'failed', message: 'Gone', node: 1 }],
}
const line = SPLIT_RECORD_PREFIX + JSON.stringify(record)

test('removes the engine’s record of a split model from the text of a response', () => {
  expect(readSplitRecord(`A\n\n${line}\n\nB`)).toEqual({
    kind: 'record',
    text: 'A\n\nB',
    record: {
      state: 'failed',
      turnStartedMs: 5,
      macs: ['This Mac', 'Studio'],
      events: [{ atMs: 7, kind: 'failed', message: 'Gone' }],
    },
  })
  expect(readSplitRecord(line).text).toBe('')
})

test('keeps text that only mentions the record of a split model, or contains a broken record', () => {
  expect(readSplitRecord(`It says ${line}`)).toEqual({ kind: 'none', text: `It says ${line}` })
  const broken = `A\n${SPLIT_RECORD_PREFIX}{"state":"x"}\nB`
  expect(readSplitRecord(broken)).toEqual({ kind: 'unreadable', text: broken, reason: 'no turnStartedMs' })
})

test.each([
  [null, 'not an object'],
  [{ ...record, state: 1 }, 'no state'],
  [{ ...record, events: {} }, 'no events'],
  [{ ...record, events: [{ atMs: 1, kind: 'x' }] }, 'an event without atMs, kind or message'],
  [{ ...record, nodes: [1] }, 'no nodes'],
  [{ ...record, configNodes: 'x' }, 'configNodes is not a list of names'],
])('says what is wrong with the record of a split model: $1', (given, reason) => {
  expect(parseSplitRecord(JSON.stringify(given))).toBe(reason)
})
