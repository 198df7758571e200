import { expect, test } from 'vitest'
import { encodeFormAnswer, readFormFields } from './form-fields.ts'

const formOf = (field: object, more: object = {}) => ({
  type: 'object',
  properties: { n: { title: 'N', ...field } },
  ...more,
})
const answerTo = (field: object, text?: string, more?: object) =>
  encodeFormAnswer(readFormFields(formOf(field, more)), new Map(text === undefined ? [] : [['n', text]]))

test.each([
  ['a pattern for a text', formOf({ type: 'string', pattern: '.' })],
  ['a field that contains other fields', formOf({ type: 'object' })],
  ['a minimum value for a text', formOf({ type: 'string', minimum: 1 })],
  ['two equal options', formOf({ type: 'string', enum: ['a', 'a'] })],
  ['a required field that does not exist', formOf({ type: 'string' }, { required: ['toString'] })],
])('doesn’t support %s', (_, schema) => expect(() => readFormFields(schema)).toThrow('needs a newer controller'))

test.each([
  ['leaves out an optional field without an answer', { type: 'number' }, undefined, '{}'],
  ['counts an emoji as one character of a text', { type: 'string', maxLength: 3 }, '😀😀😀', '{"n":"😀😀😀"}'],
  ['sends the value of the chosen option, not its position', { type: 'integer', enum: [7, 9] }, '1', '{"n":9}'],
  ['sends a yes-or-no answer as a boolean', { type: 'boolean' }, 'false', '{"n":false}'],
])('%s', (_, field, text, answer) => expect(answerTo(field, text)).toBe(answer))

test.each([
  ['an empty text for a number', { type: 'number' }, '', 'N: enter a valid number.'],
  ['a fraction for an integer', { type: 'integer' }, '1.5', 'N: enter a valid integer.'],
  ['a choice after the last option', { type: 'integer', enum: [7] }, '1', 'N: choose a supplied value.'],
  ['a number that is not above the limit', { type: 'number', exclusiveMinimum: 0 }, '0', 'N: must exceed 0.'],
  ['any number if the default is too large', { type: 'number', maximum: 2, default: 3 }, '1', 'N: maximum is 2.'],
  ['a missing answer to a required field', { type: 'string' }, undefined, 'N: this field is required.'],
])('rejects %s with the error $3', (_, field, text, sentence) =>
  expect(() => answerTo(field, text, { required: ['n'] })).toThrow(sentence),
)
