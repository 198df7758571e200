import { expect, it } from 'vitest'
import { simplifySchema } from './plain-schema.ts'

it('keeps all parameters of a tool when its schema is simplified for the server', () => {
  const schema = {
    type: 'object',
    anyOf: [{ required: ['id'] }],
    additionalProperties: false,
    properties: {
      id: { type: ['integer', 'null'], exclusiveMinimum: 0 },
      type: { description: 'Its kind', anyOf: [{ type: 'null' }, { type: 'string', enum: ['bee'] }], default: null },
      parts: { type: 'array', items: { $ref: '#/$defs/Part' } },
    },
    required: ['parts'],
  }
  expect(simplifySchema(schema)).toEqual({
    type: 'object',
    properties: {
      id: { type: 'integer' },
      type: { description: 'Its kind', type: 'string', enum: ['bee'] },
      parts: { type: 'array', items: { type: 'object' } },
    },
    required: ['parts'],
  })
})
