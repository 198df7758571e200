import { assert } from '../../../../../shared/assert.ts'
import { isRecord } from '../../../../../shared/is-record.ts'
import { tryParseJson } from '../../../../../shared/parse-json.ts'

const NEEDS_NEWER = 'This form needs a newer controller. Open it on the owner Mac.'

const TYPES = ['string', 'number', 'integer', 'boolean'] as const
const LENGTHS = ['minLength', 'maxLength'] as const
const BOUNDS = ['minimum', 'maximum', 'exclusiveMinimum', 'exclusiveMaximum'] as const
const FORM_KEYS = ['$schema', '$id', 'title', 'description', 'type', 'properties', 'required', 'additionalProperties']
const FIELD_KEYS = ['type', 'title', 'description', 'enum', 'default', ...LENGTHS, ...BOUNDS]

export interface FormField extends Partial<Record<(typeof LENGTHS)[number] | (typeof BOUNDS)[number], number>> {
  name: string
  title: string
  required: boolean
  type: (typeof TYPES)[number]
  description?: string
  enum?: unknown[]
  default?: unknown
}

const hasOnlyKeys = (record: object, keys: readonly string[]) => Object.keys(record).every((key) => keys.includes(key))
const isListWithoutDuplicates = (value: unknown): value is unknown[] =>
  Array.isArray(value) && new Set(value).size === value.length

const typeChecks = {
  string: (value: unknown) => typeof value === 'string',
  boolean: (value: unknown) => typeof value === 'boolean',
  number: Number.isFinite,
  integer: Number.isSafeInteger,
}

/** Throws an error with the message of the first rule that the value breaks. */
function checkFieldValue(field: FormField, value: unknown): void {
  const { title, type, minLength, maxLength, minimum, maximum, exclusiveMinimum, exclusiveMaximum } = field
  assert(typeChecks[type](value), `${title}: enter a valid ${type}.`)
  assert(field.enum?.includes(value) ?? true, `${title}: choose a supplied value.`)
  if (typeof value === 'string') {
    const { length } = [...value]
    assert(length >= (minLength ?? 0), `${title}: minimum length is ${minLength}.`)
    assert(length <= (maxLength ?? length), `${title}: maximum length is ${maxLength}.`)
  }
  if (typeof value !== 'number') return
  assert(value >= (minimum ?? value), `${title}: minimum is ${minimum}.`)
  assert(value <= (maximum ?? value), `${title}: maximum is ${maximum}.`)
  assert(exclusiveMinimum === undefined || value > exclusiveMinimum, `${title}: must exceed ${exclusiveMinimum}.`)
  assert(exclusiveMaximum === undefined || value < exclusiveMaximum, `${title}: must be below ${exclusiveMaximum}.`)
}

function readField(name: string, schema: unknown, required: boolean): FormField {
  assert(isRecord(schema) && hasOnlyKeys(schema, FIELD_KEYS) && TYPES.some((type) => type === schema.type), NEEDS_NEWER)
  const whereGiven = (keys: readonly string[], holds: (value: unknown) => boolean) =>
    assert(
      keys.every((key) => schema[key] === undefined || holds(schema[key])),
      NEEDS_NEWER,
    )
  whereGiven(['title', 'description'], typeChecks.string)
  whereGiven(LENGTHS, (length) => schema.type === 'string' && Number.isSafeInteger(length) && Number(length) >= 0)
  whereGiven(BOUNDS, (bound) => (schema.type === 'number' || schema.type === 'integer') && Number.isFinite(bound))
  whereGiven(['enum'], (values) => isListWithoutDuplicates(values) && values.length > 0)
  const field = { ...schema, name, title: schema.title || name, required } as FormField
  for (const value of field.enum ?? []) checkFieldValue(field, value)
  if (field.default !== undefined) checkFieldValue(field, field.default)
  return field
}

/**
 * Reads the fields of a form. Throws if the form uses anything that isn't supported here, because we could only guess
 * what a valid answer is.
 */
export function readFormFields(schema: unknown): FormField[] {
  assert(isRecord(schema) && schema.type === 'object' && hasOnlyKeys(schema, FORM_KEYS), NEEDS_NEWER)
  const { properties, required = [], additionalProperties = false } = schema
  assert(
    isRecord(properties) &&
      typeof additionalProperties === 'boolean' &&
      isListWithoutDuplicates(required) &&
      required.every((name) => typeof name === 'string' && Object.hasOwn(properties, name)),
    NEEDS_NEWER,
  )
  return Object.entries(properties).map(([name, field]) => readField(name, field, required.includes(name)))
}

/**
 * Returns the answer to a form as JSON. `entered` has the text of each field that the user has touched. For a choice,
 * the text is the option's index.
 */
export function encodeFormAnswer(fields: readonly FormField[], entered: ReadonlyMap<string, string>): string {
  const pairs = fields.flatMap((field) => {
    const text = entered.get(field.name)
    assert(text !== undefined || !field.required, `${field.title}: this field is required.`)
    if (text === undefined) return []
    assert(
      !field.enum || (/^\d+$/.test(text) && Number(text) < field.enum.length),
      `${field.title}: choose a supplied value.`,
    )
    const value = field.enum ? field.enum[Number(text)] : field.type === 'string' ? text : tryParseJson(text)
    checkFieldValue(field, value)
    return `${JSON.stringify(field.name)}:${JSON.stringify(value)}`
  })
  return `{${pairs.join(',')}}`
}
