import { expect, it } from 'vitest'
import { fillMissingFields } from './fill-missing-fields.ts'
import { booleanOrFalse, list, maybe, optional, record, string, uint, variants, withDefault } from './schema.ts'

const Mac = record({
  name: string,
  port: withDefault(uint, 80),
  online: booleanOrFalse,
  note: maybe(string),
  tags: optional(list(string)),
  ranks: list(record({ rank: uint })),
  auth: variants('state', { in: { email: string } }),
})
const empty = { name: '', port: 80, online: false, ranks: [], auth: { state: '' } }

it.each([
  ['fills all fields if the whole response is null', null, {}],
  [
    'replaces fields that are null or have the wrong type',
    { name: null, port: null, tags: null, ranks: null, note: 7 },
    {},
  ],
  [
    'drops invalid items of a list, and completes the others',
    { ranks: [null, {}, { rank: 2 }] },
    { ranks: [{ rank: 0 }, { rank: 2 }] },
  ],
  ['fills the fields that belong to the given state', { auth: { state: 'in' } }, { auth: { state: 'in', email: '' } }],
  [
    'keeps fields and states that only a newer engine has',
    { note: null, newer: 1, auth: { state: 'newer' } },
    { note: null, newer: 1, auth: { state: 'newer' } },
  ],
])('%s', (_title, given, beyondEmpty) => {
  expect(fillMissingFields(Mac, given)).toStrictEqual({ ...empty, ...beyondEmpty })
})
