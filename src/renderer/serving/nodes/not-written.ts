import { errorText } from '../../../shared/error-text.ts'
import type { NodesWriteResult } from '../../../shared/protocol/nodes.ts'

/** The engine's, or a failed call's under the code "error". */
export interface ShownRefusal {
  code: string
  message: string
  liveSessions?: number | null
}

/** The engine has written nothing, for these reasons. */
class NotWritten extends Error {
  readonly refusals: readonly ShownRefusal[]
  constructor(refusals: readonly ShownRefusal[]) {
    super(refusals.map(({ message }) => message).join(' · '))
    this.refusals = refusals
  }
}

/** Gives the result of a write back, or fails when nothing was written. */
export function orRefused<Result extends Pick<NodesWriteResult, 'written' | 'refusals'>>(
  result: Result,
  fallback: string,
): Result {
  const { written, refusals } = result
  if (!written) throw new NotWritten(refusals.length > 0 ? refusals : [{ code: 'error', message: fallback }])
  return result
}

/** Why an action has failed, reason by reason. None without an error. */
export function refusalsOf(error: unknown, fallback: string): readonly ShownRefusal[] {
  if (error === undefined) return []
  return error instanceof NotWritten ? error.refusals : [{ code: 'error', message: errorText(error, fallback) }]
}
