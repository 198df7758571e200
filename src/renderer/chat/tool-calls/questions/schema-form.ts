import type { IntlShape } from 'react-intl'
import { isRecord } from '../../../../shared/is-record.ts'
import { any, list, number, type Out, optional, record, string } from '../../../../shared/protocol/schema.ts'
import { fittingMembers } from '../../../../shared/protocol/validate.ts'
import { schemaFormMessages as messages } from '../messages.ts'

/** What a form reads of a field's schema. An extension writes it, so that every member may be missing or wrong. */
const FieldSchema = record({
  type: optional(string),
  enum: optional(list(any)),
  default: optional(any),
  description: optional(string),
  minLength: optional(number),
  maxLength: optional(number),
  minimum: optional(number),
  maximum: optional(number),
})

export interface FormField extends Out<typeof FieldSchema> {
  name: string
  kind: 'choice' | 'boolean' | 'number' | 'text'
  isRequired: boolean
}

export type FormValues = Readonly<Record<string, unknown>>

const KINDS: Record<string, FormField['kind']> = { boolean: 'boolean', number: 'number', integer: 'number' }

export function formFieldsOf({ properties, required }: Record<string, unknown>): FormField[] {
  if (!isRecord(properties)) return []
  return Object.entries(properties).map(([name, given]) => {
    const schema = fittingMembers(FieldSchema, given)
    return {
      ...schema,
      name,
      kind: schema.enum ? 'choice' : (KINDS[schema.type ?? ''] ?? 'text'),
      isRequired: Array.isArray(required) && required.includes(name),
    }
  })
}

const isEmpty = (value: unknown) => value === '' || value === null || value === undefined

function startingValue({ kind, isRequired, minimum = 0, default: given, enum: entries = [] }: FormField): unknown {
  if (!isEmpty(given)) return given
  if (kind === 'boolean') return false
  if (kind === 'number') return minimum
  return kind === 'choice' && isRequired && entries.length > 0 ? entries[0] : ''
}

export const startingValues = (fields: readonly FormField[]): FormValues =>
  Object.fromEntries(fields.map((field) => [field.name, startingValue(field)]))

/** Why a value cannot be sent. */
export function fieldProblem({ formatMessage }: IntlShape, field: FormField, value: unknown): string | undefined {
  const { type, isRequired, minLength, maxLength, minimum, maximum } = field
  if (isEmpty(value)) return isRequired ? formatMessage(messages.fieldRequired) : undefined
  if (type === 'string' && typeof value === 'string') {
    if (minLength !== undefined && value.length < minLength)
      return formatMessage(messages.minLength, { minLength: String(minLength) })
    if (maxLength !== undefined && value.length > maxLength)
      return formatMessage(messages.maxLength, { maxLength: String(maxLength) })
  }
  if (KINDS[type ?? ''] === 'number' && typeof value === 'number') {
    if (minimum !== undefined && value < minimum) return formatMessage(messages.minValue, { minimum: String(minimum) })
    if (maximum !== undefined && value > maximum) return formatMessage(messages.maxValue, { maximum: String(maximum) })
  }
}

/** A number as it was typed; empty when it is none. */
export function typedNumber(text: string, type: string | undefined): number | '' {
  const value = type === 'integer' ? Number.parseInt(text, 10) : Number.parseFloat(text)
  return Number.isNaN(value) ? '' : value
}

/** What is sent: a field that was left empty has no answer. */
export const formAnswer = (values: FormValues): Record<string, unknown> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => !isEmpty(value)))
