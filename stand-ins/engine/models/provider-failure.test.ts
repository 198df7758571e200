import { expect, it } from 'vitest'
import type { Endpoint } from './endpoint.ts'
import { refusalOf } from './provider-failure.ts'

const endpoint = { name: 'Box', secrets: [] } as unknown as Endpoint
const refusal = (status: number, body: unknown, headers = {}) =>
  refusalOf(endpoint, { status, text: JSON.stringify(body), address: 'http://box/chat', model: 'wren', headers })

const QUOTA = 'You exceeded your current quota, please check your plan and billing details.'
const busy = { kind: 'rate_limit', transient: true }
const broke = { kind: 'rate_limit', isOutOfCredit: true }

/** What servers say, word for word but for the names. */
it.each<[string, number, unknown, object]>([
  [
    'Google',
    429,
    [
      {
        error: {
          code: 429,
          message: `${QUOTA}\n* Quota exceeded for metric: requests, limit: 10\nPlease retry in 28.5s.`,
        },
      },
    ],
    { ...busy, retryAfterMs: 28_500 },
  ],
  [
    'Google, in its details',
    429,
    [{ error: { code: 429, message: QUOTA, details: [{ '@type': 'RetryInfo', retryDelay: '28s' }] } }],
    { ...busy, retryAfterMs: 28_000 },
  ],
  [
    'Azure',
    429,
    { error: { code: '429', message: 'Requests have exceeded token rate limit. Please retry after 28 seconds.' } },
    { ...busy, retryAfterMs: 28_000 },
  ],
  [
    'Cerebras',
    429,
    { message: 'Tokens per minute limit exceeded - too many tokens processed.', code: 'token_quota_exceeded' },
    { ...busy, retryAfterMs: undefined },
  ],
  [
    'OpenAI',
    429,
    { error: { message: 'Rate limit reached for wren: Limit 10000, Used 9000. Please try again in 1m30s.' } },
    { ...busy, retryAfterMs: 90_000 },
  ],
  ['OpenAI, without money', 429, { error: { message: QUOTA, code: 'insufficient_quota' } }, broke],
  [
    'OpenAI, on what no minute allows',
    429,
    {
      error: {
        message:
          'Request too large for wren on tokens per min (TPM): Limit 30000, Requested 40000. The input or output tokens must be reduced in order to run successfully.',
        code: 'rate_limit_exceeded',
      },
    },
    { kind: 'context_length', contextTokens: 30_000 },
  ],
  ['a company that is paid ahead', 429, { error: { code: '1113', message: 'Insufficient balance' } }, broke],
  ['Anthropic', 400, { error: { message: 'Your credit balance is too low to access the API.' } }, broke],
  [
    'Groq',
    400,
    { error: { message: 'Failed to call a function.', code: 'tool_use_failed', failed_generation: '<look>' } },
    { kind: 'no_answer', transient: true },
  ],
])('knows what %s means with %i', (_who, status, body, facts) => {
  const failure = refusal(status, body)
  expect(failure.facts).toMatchObject(facts)
  // Nobody pays because they have to wait.
  if (!failure.facts.isOutOfCredit) expect(failure.message).not.toMatch(/quota|billing|credit/)
})

it.each<[Record<string, string>, string, string]>([
  [{ 'retry-after': '7' }, 'Try again in 9s', 'Wait 7s,'],
  [{ 'retry-after-ms': '1500', 'retry-after': '2' }, '', 'Wait 2s,'],
  [{ 'retry-after': new Date(Date.now() + 3_600_500).toUTCString() }, '', 'Wait 1h,'],
  [{}, 'Please try again in 350ms', 'Wait 1s,'],
  [{}, 'Try again in 7h12m0s.', 'Wait 7h 12m,'],
  [{}, 'Try again later. 30 messages are the limit', 'Wait a little,'],
])('reads how long to wait from %j and “%s”', (headers, message, said) => {
  expect(refusal(429, { message }, headers).message).toContain(said)
})
