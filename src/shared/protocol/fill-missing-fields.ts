import { isRecord, recordOrEmpty } from '../is-record.ts'
import type { AnySchema, Field, Out } from './schema.ts'

/**
 * Makes an unvalidated response safe to read. Required values that are missing or invalid are replaced with empty ones:
 * an empty list or string, 0, false, or a record of these. Invalid optional values are removed. Fields and string
 * values that a newer engine has added are kept, so a `switch` over such a string needs a default case.
 */
export const fillMissingFields = <S extends AnySchema>(schema: S, value: unknown) => fillValue(schema, value) as Out<S>

function fillValue(schema: AnySchema, value: unknown): unknown {
  const isOfKind = matchesSchemaKind(schema, value)
  switch (schema.kind) {
    case 'any':
    case 'union':
      return value
    case 'string':
    case 'oneOf':
      return isOfKind ? value : ''
    case 'boolean':
      return value === true
    case 'number':
    case 'integer':
      return isOfKind ? value : 0
    case 'object':
      return isOfKind ? value : {}
    case 'nullable':
      return matchesSchemaKind(schema.of, value) ? fillValue(schema.of, value) : null
    case 'list':
      return Array.isArray(value)
        ? value.filter((item) => matchesSchemaKind(schema.of, item)).map((item) => fillValue(schema.of, item))
        : []
    case 'map':
      return Object.fromEntries(
        Object.entries(recordOrEmpty(value)).map(([name, given]) => [name, fillValue(schema.of, given)]),
      )
    case 'record': {
      const copy = { ...recordOrEmpty(value) }
      for (const name in schema.fields) {
        const member = fillField(schema.fields[name]!, copy[name])
        if (member === undefined) delete copy[name]
        else copy[name] = member
      }
      return copy
    }
    case 'variants': {
      const word = String(recordOrEmpty(value)[schema.tag] ?? '')
      if (Object.hasOwn(schema.forms, word)) return fillValue(schema.forms[word]!, value)
      return { ...recordOrEmpty(value), [schema.tag]: word }
    }
  }
}

function fillField(field: Field, value: unknown): unknown {
  if (field.kind === 'optional') return matchesSchemaKind(field.of, value) ? fillValue(field.of, value) : undefined
  if (field.kind === 'default') return fillValue(field.of, matchesSchemaKind(field.of, value) ? value : field.fallback)
  return fillValue(field, value)
}

function matchesSchemaKind(schema: AnySchema, value: unknown): boolean {
  switch (schema.kind) {
    case 'any':
    case 'union':
      return value !== undefined
    case 'string':
    case 'oneOf':
      return typeof value === 'string'
    case 'boolean':
      return typeof value === 'boolean'
    case 'number':
    case 'integer':
      return Number.isFinite(value)
    case 'nullable':
      return value === null || matchesSchemaKind(schema.of, value)
    case 'list':
      return Array.isArray(value)
    default:
      return isRecord(value)
  }
}
