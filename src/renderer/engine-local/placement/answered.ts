import { answerInTime } from '../../stores/answer-in-time.ts'

/** A call that waits for engines to start or stop. `long` is for one that does slow work itself. */
export const answered = <T>(call: Promise<T>, patience: 'usual' | 'long' = 'usual') =>
  answerInTime(call, (patience === 'long' ? 30 : 5) * 60_000)
