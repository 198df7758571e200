import { withTimeLimit } from '../../../shared/time/time-limit.ts'

/** An operation holds every button of the card, so a call that hangs must end. `long` is for one that does slow work itself. */
export function answered<T>(call: Promise<T>, patience: 'usual' | 'long' = 'usual'): Promise<T> {
  const minutes = patience === 'long' ? 30 : 5
  return withTimeLimit(call, minutes * 60_000, `The engine did not answer within ${minutes} minutes.`)
}
