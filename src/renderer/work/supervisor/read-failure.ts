import type { IntlShape, TypedMessageDescriptor } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { TimeLimitError } from '../../../shared/time/time-limit.ts'
import { EngineError } from '../../engine/connection/json-rpc-connection.ts'
import { silenceText } from './supervisor-client.ts'

/** Why something could not be read. */
export interface ReadFailure {
  reason: string
  /** The engine was reached, and said this itself. */
  isRefusal: boolean
}

export const readFailureOf = (error: unknown): ReadFailure => ({
  reason: error instanceof TimeLimitError ? silenceText(error.limitMs) : errorText(error),
  isRefusal: error instanceof EngineError,
})

/** Only what the engine says needs an introduction: silence and a lost connection are named by their own sentences. */
export const readFailureText = (
  { formatMessage }: Pick<IntlShape, 'formatMessage'>,
  introduction: TypedMessageDescriptor<{ error: string | number }>,
  { reason, isRefusal }: ReadFailure,
): string => (isRefusal ? formatMessage(introduction, { error: reason }) : reason)
