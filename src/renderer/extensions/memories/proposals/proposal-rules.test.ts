import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MemoryProposal } from '../../../../shared/protocol/memory-proposals.ts'
import { isMemoryProposalTruncated, pollProposals, visibleProposals } from './proposal-rules.ts'

const proposal = (id: string, facts: Partial<MemoryProposal> = {}) =>
  ({ id, key: 'here', state: 'open', text: '', createdAt: 0, ...facts }) as MemoryProposal

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('counts an emoji once in a cut text', () => {
  const isCut = (length: number) => isMemoryProposalTruncated(proposal('a', { text: '🥐'.repeat(length) }))
  expect([isCut(349), isCut(350)]).toEqual([false, true])
})

it('shows what another chat proposed only from the last question on, and nothing that is answered', () => {
  const listed = [
    proposal('own'),
    proposal('expired', { state: 'expired' }),
    proposal('saved', { state: 'saved' }),
    proposal('older', { key: 'there', createdAt: 99 }),
    proposal('newer', { key: 'there', createdAt: 100 }),
  ]
  expect(visibleProposals(listed, 'here', 100).map(({ id }) => id)).toEqual(['own', 'expired', 'newer'])
  expect(visibleProposals(listed, 'here')).toHaveLength(4)
})

const old = proposal('old')

it.each([
  ['nothing new comes', [], 12],
  ['only an expired one comes', [[old, proposal('late', { state: 'expired' })]], 12],
  ['a new one comes after a failure', [[old], undefined, [old, proposal('late')]], 3],
  ['a new one takes the place of an answered one', [[old], [proposal('late')]], 2],
])('polls as long as it should when %s', async (_, answers, reads) => {
  const left = [...answers]
  const read = vi.fn(async () => (left.length ? (left.shift() ?? Promise.reject(new Error('Gone'))) : [old]))
  pollProposals({ shown: [old], read, show: () => {} })
  await vi.runAllTimersAsync()
  expect(read).toHaveBeenCalledTimes(reads)
})

it('neither shows nor follows a read that answers after the end', async () => {
  const [read, show] = [vi.fn(async () => []), vi.fn()]
  pollProposals({ shown: [], read, show })()
  await vi.runAllTimersAsync()
  expect([read.mock.calls.length, show.mock.calls.length]).toEqual([1, 0])
})
