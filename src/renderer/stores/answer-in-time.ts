import { withTimeLimit } from '../../shared/time/time-limit.ts'

/** For what takes long by its nature, such as joining a mesh or waiting for apps to quit. */
export const LONG_WAIT_MS = 120_000

const inWords = (ms: number) => (ms < LONG_WAIT_MS ? `${ms / 1000} seconds` : `${ms / 60_000} minutes`)

/** An answer that a control waits for. One that hangs ends in a sentence, and the control can be used again. */
export const answerInTime = <T>(answer: Promise<T>, limitMs = 30_000) =>
  withTimeLimit(answer, limitMs, `No answer came in ${inWords(limitMs)}.`)
