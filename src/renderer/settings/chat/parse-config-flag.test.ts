import { expect, it } from 'vitest'
import { areMemoryProposalsOn } from '../../../shared/stored-flag.ts'
import { parseConfigFlag } from './parse-config-flag.ts'

it.each([
  [null, 'the default', true],
  [false, false, false],
  ['true', true, true],
  [' YES ', true, false],
  ['off', false, false],
  [2, true, false],
  [0, false, false],
  ['maybe', 'the default', false],
])('reads the stored value %j as %s', (stored, flag, proposes) => {
  for (const usual of [true, false]) expect(parseConfigFlag(stored, usual)).toBe(flag === 'the default' ? usual : flag)
  expect(areMemoryProposalsOn(stored)).toBe(proposes)
})
