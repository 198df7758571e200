import { answerInTime } from '../../stores/answer-in-time.ts'

/**
 * Adds a timeout to a call that has to wait for engines to start or stop. Use `long` if the call itself does slow work.
 */
export const answered = <T>(call: Promise<T>, patience: 'usual' | 'long' = 'usual') =>
  answerInTime(call, (patience === 'long' ? 30 : 5) * 60_000)
