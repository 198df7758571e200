import { useEffect, useEffectEvent } from 'react'
import type { PolledNeed, PolledSnapshot, PolledSnapshotStore } from './polled-store.ts'

/** Hears of each read of the store, also of one without news, and draws nothing for it. */
export function useEveryRead<T, A>(
  store: PolledSnapshotStore<T, A>,
  need: PolledNeed<A> | null,
  hear: (snapshot: PolledSnapshot<T>) => void,
) {
  const { intervalMs, whileHidden, arg } = need ?? {}
  const heard = useEffectEvent(hear)
  useEffect(() => {
    if (intervalMs === undefined) return
    if (store.snapshot().reads > 0) heard(store.snapshot())
    return store.subscribe(() => heard(store.snapshot()), { intervalMs, whileHidden, arg, everyRead: true })
  }, [store, intervalMs, whileHidden, arg])
}
