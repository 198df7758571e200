import { useEffect, useEffectEvent } from 'react'
import type { Pushes } from '../../../shared/channels.ts'

/** Calls `onPush` with whatever the main process pushes to this window. */
export function usePush<C extends keyof Pushes>(channel: C, onPush: (...values: Parameters<Pushes[C]>) => void) {
  const heard = useEffectEvent(onPush)
  useEffect(() => {
    const listener = (_: unknown, ...values: Parameters<Pushes[C]>) => heard(...values)
    window.desktopBridge.on(channel, listener)
    return () => window.desktopBridge.off(channel, listener)
  }, [channel])
}
