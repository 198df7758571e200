import { expect, it } from 'vitest'
import { areMemoryProposalsOn } from '../../../shared/stored-flag.ts'
import { parseConfigFlag } from './parse-config-flag.ts'

it.each([
  [null, undefined, true],
  [false, false, false],
  ['true', true, true],
  [' YES ', true, false],
  ['off', false, false],
  [2, true, false],
  [0, false, false],
  ['maybe', undefined, false],
])('reads the stored value $0 as $1 (undefined: default)', (stored, flag, proposes) => {
  for (const usual of [true, false]) expect(parseConfigFlag(stored, usual)).toBe(flag ?? usual)
  expect(areMemoryProposalsOn(stored)).toBe(proposes)
})
