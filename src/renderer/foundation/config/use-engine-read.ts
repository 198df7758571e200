import { useEffect } from 'react'
import { onConnectionOpened } from '../../engine/connection/engine-connection.ts'

/**
 * Reads something of the engine now, and again when the engine has been reached anew: after a slow start, and after it
 * was started again. With `once` it ends with the first read that succeeds. `read` must stay the same function; it
 * rejects when it fails, and says so itself.
 */
export function useEngineRead(read: () => Promise<unknown>, { once = false } = {}): void {
  useEffect(() => {
    let state: 'waiting' | 'reading' | 'read' = 'waiting'
    const readNow = async () => {
      // A read under way is what reached the engine; it needs no second one.
      if (state === 'reading' || (once && state === 'read')) return
      state = 'reading'
      try {
        await read()
        state = 'read'
      } catch {
        state = 'waiting'
      }
    }
    void readNow()
    return onConnectionOpened(() => void readNow())
  }, [read, once])
}
