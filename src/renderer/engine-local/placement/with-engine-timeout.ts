import { withTimeoutMessage } from '../../stores/with-timeout-message.ts'

/**
 * Adds a timeout to a call that has to wait for engines to start or stop. Use `long` if the call itself does slow work.
 */
export const withEngineTimeout = <T>(call: Promise<T>, patience: 'usual' | 'long' = 'usual') =>
  withTimeoutMessage(call, (patience === 'long' ? 30 : 5) * 60_000)
