import { useEffect, useEffectEvent } from 'react'
import type { PolledNeed, PolledSnapshot, PolledSnapshotStore } from './polled-store.ts'

/** Calls `hear` after each read of the store, even if the value hasn't changed. Doesn't re-render the component. */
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
