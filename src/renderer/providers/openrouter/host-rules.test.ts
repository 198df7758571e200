import { expect, test } from 'vitest'
import { hostChoices, hostLabel, hostPinNote, type Probe, rankHostTests } from './host-rules.ts'

const host = (tag: string, supportsTools = true) => ({ tag, providerName: tag.toUpperCase(), supportsTools })
const listing = { model: 'm', hosts: [host('a'), host('b'), host('c'), host('plain', false)], untagged: [] }
const done = (toolCall: boolean, tokensPerSecond: number, error?: string): Probe => ({
  kind: 'done',
  result: { tag: '', seconds: 1, toolCall, tokensPerSecond, error },
})

test.each([
  [999, 'A · 999 context'],
  [131_072, 'A · 131K context'],
  [1_048_576, 'A · 1M context'],
  [1_500_000, 'A · 1.5M context'],
])('a window of %d', (contextLength, label) => expect(hostLabel({ ...host('a'), contextLength })).toBe(label))

test.each([
  ['plain', 'plain (saved pin — not a tool host for this model)', 'runs on PLAIN (plain)'],
  ['gone', 'gone (saved pin — not a tool host for this model)', 'No endpoints found'],
  [undefined, 'Custom routing (OPENROUTER_PARAMETERS)', 'Choosing a host replaces it'],
])('a pin on %s stays among the choices', (tag, label, note) => {
  expect(hostChoices(listing, { raw: '{}', tag }).at(-1)?.label).toBe(label)
  expect(hostPinNote({ raw: '{}', tag }, listing).text).toContain(note)
})

test('the tool call counts before speed, and nothing is recommended while a test runs', () => {
  const probes = new Map(Object.entries({ a: done(true, 200, 'busy'), b: done(false, 90), c: done(true, 40) }))
  const { rows, recommended } = rankHostTests(listing, probes)
  expect([rows.map(({ host }) => host.tag), recommended]).toEqual([['c', 'b', 'a'], 'c'])
  expect(rankHostTests(listing, probes.set('a', { kind: 'running' }))).toMatchObject({
    answered: 2,
    recommended: undefined,
  })
})
