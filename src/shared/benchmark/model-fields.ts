import { isNumber, isText } from '../checks.ts'
import { isRecord } from '../is-record.ts'

/** The settings of the one model that a build runs. */
export interface ModelFields {
  /** What goes with every request of the model. */
  sent: Record<string, string | number>
  /** What the benchmark fixes, whatever the person chose. */
  pinnedByTier: string[]
}

export const isValidModelFields = (value: unknown): value is ModelFields['sent'] =>
  isRecord(value) &&
  Object.entries(value).every(
    ([name, field]) =>
      /^[a-z][a-z0-9_]*$/.test(name) && (isNumber(field) || (isText(field) && field.length >= 1 && field.length <= 64)),
  )

export function splitModelFields({ effort: _pinned, ...sent }: ModelFields['sent']): ModelFields {
  return { sent, pinnedByTier: ['effort'] }
}
