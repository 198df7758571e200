import { expect, it } from 'vitest'
import { decideNextStep, type FailedRequest } from './after-failure.ts'

const busy = { kind: 'server', said: 'Overloaded', transient: true } as const
const limited = { kind: 'rate_limit', said: 'Too many requests', transient: true } as const
const cutOff = { kind: 'network', said: 'Connection lost', transient: true } as const
const unreachable = { ...cutOff, isUnreachable: true }
const tooLong = { kind: 'context_length', said: 'Too long' } as const
const scheduled = { turn: { isOwnWork: true, isPatient: true } }
const atWork = { hasWorked: true }

it.each<[string, Parameters<typeof decideNextStep>[0], Partial<FailedRequest>, number | string]>([
  ['a busy server', busy, {}, 2],
  ['a server that is still busy after three retries', busy, { retries: 3 }, 'give up'],
  ['a server that refuses the request', { kind: 'request', said: 'No' }, {}, 'give up'],
  ['a server that is busy, if another model can respond', busy, { canPassOn: true }, 'pass on'],
  ['a server that is busy, after the model has used tools', busy, { canPassOn: true, ...atWork }, 2],
  ['a server that names a longer delay', { ...busy, retryAfterMs: 30_000 }, {}, 30],
  ['a server that names a shorter delay', { ...limited, retryAfterMs: 1000 }, { retries: 2 }, 15],
  ['a server that names a delay of minutes', { ...limited, retryAfterMs: 600_000 }, {}, 'give up'],
  ['a rate limit per minute', limited, { retries: 3 }, 65],
  ['a rate limit per hour', { ...limited, said: 'Too many tokens per hour' }, { retries: 3 }, 'give up'],
  ['a rate limit for a reminder', limited, { retries: 3, isReminder: true }, 'give up'],
  ['a conversation that is too long', tooLong, {}, 'shorten'],
  ['a conversation that became too long for this model only', tooLong, { canPassOn: true, ...atWork }, 'pass on'],
  ['an error in the middle of a response', busy, { hasBegun: true, ...atWork }, 'give up'],
  ['a response that was cut off', cutOff, { hasBegun: true }, 'give up'],
  ['a response that was cut off during long work', cutOff, { hasBegun: true, ...atWork }, 2],
  ['a tool call that could not be parsed', { ...busy, kind: 'no_answer' }, { hasBegun: true }, 2],
  ['an unreachable server, right after the user’s message', unreachable, {}, 'give up'],
  ['an unreachable server during long work', unreachable, atWork, 2],
  ['a server that hasn’t responded for minutes', { ...cutOff, isSilent: true }, atWork, 'give up'],
  ['an unreachable server in a scheduled run', unreachable, scheduled, 60],
  ['a server on this computer that isn’t running, in a scheduled run', { ...unreachable, offAt: 'a' }, scheduled, 2],
  ['no network for 20 minutes in a scheduled run', unreachable, { ...scheduled, offlineRetries: 20 }, 2],
])('after %s', (_what, failure, request, expected) => {
  const first = {
    retries: 0,
    offlineRetries: 0,
    hasWorked: false,
    hasBegun: false,
    isReminder: false,
    canPassOn: false,
  }
  const next = decideNextStep(failure, { turn: { isOwnWork: false, isPatient: false }, ...first, ...request })
  expect(next.do === 'retry' ? next.afterMs / 1000 : next.do).toBe(expected)
})
