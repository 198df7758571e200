import { withTimeLimit } from '../../shared/time/time-limit.ts'

/** The time limit for operations that can take long, such as joining a mesh or waiting for apps to quit. */
export const LONG_TIMEOUT_MS = 120_000

const timeText = (ms: number) => (ms < LONG_TIMEOUT_MS ? `${ms / 1000} seconds` : `${ms / 60_000} minutes`)

/**
 * Limits how long a control waits for a response. After that, the promise rejects with a readable message, and the
 * control can be used again.
 */
export const withTimeoutMessage = <T>(answer: Promise<T>, limitMs = 30_000) =>
  withTimeLimit(answer, limitMs, `No response after ${timeText(limitMs)}.`)
