import { createIntl } from 'react-intl'
import { expect, test } from 'vitest'
import { fieldProblem, formAnswer, formFieldsOf, startingValues, typedNumber } from './schema-form.ts'

const intl = createIntl({ locale: 'en' })
const field = (schema: unknown, isRequired = false) =>
  formFieldsOf({ properties: { a: schema }, required: isRequired ? ['a'] : [] })

test.each<[string, unknown, boolean, unknown]>([
  ['a default', { type: 'integer', default: 4, minimum: 1 }, false, 4],
  ['a yes or no', { type: 'boolean' }, true, false],
  ['a number', { type: 'number' }, false, 0],
  ['a bounded number', { type: 'integer', minimum: 2 }, false, 2],
  ['a required choice', { type: 'integer', enum: [7, 8] }, true, 7],
  ['an optional choice', { enum: ['x'] }, false, ''],
  ['a choice of nothing', { enum: [] }, true, ''],
  ['nonsense', 'text', false, ''],
])('%s starts as it should', (_, schema, isRequired, value) => {
  expect(startingValues(field(schema, isRequired))).toEqual({ a: value })
})

test.each<[schema: object, isRequired: boolean, value: unknown, problem: string | undefined]>([
  [{ type: 'string' }, true, '', 'This field is required'],
  [{ type: 'integer' }, true, typedNumber('letters', 'integer'), 'This field is required'],
  [{ type: 'string', minLength: 2 }, false, '', undefined],
  [{ type: 'string', minLength: 2 }, false, 'x', 'Minimum length is 2'],
  [{ type: 'string', maxLength: 2 }, false, 'xyz', 'Maximum length is 2'],
  [{ type: 'integer', minimum: 1 }, false, 0, 'Minimum value is 1'],
  [{ type: 'number', maximum: 1 }, false, 1.5, 'Maximum value is 1'],
  [{ type: 'boolean' }, true, false, undefined],
])('%o, required: %s, given %o', (schema, isRequired, value, problem) => {
  expect(fieldProblem(intl, field(schema, isRequired)[0]!, value)).toBe(problem)
})

test('what was left empty is no part of the answer, and a choice keeps its type', () => {
  expect(formAnswer({ name: '', size: 0, level: 7, urgent: false, gone: null })).toEqual({
    size: 0,
    level: 7,
    urgent: false,
  })
})

test('numbers are read as they are typed', () => {
  expect(typedNumber('12.7', 'integer')).toBe(12)
  expect(typedNumber('12.7', 'number')).toBe(12.7)
})
