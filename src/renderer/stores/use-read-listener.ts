import { useEffect, useEffectEvent } from 'react'
import type { PolledNeed, PolledSnapshot, PolledSnapshotStore } from './polled-store.ts'

/** Calls `listener` after each read of the store, even if the value hasn't changed. Doesn't re-render the component. */
export function useReadListener<T, A>(
  store: PolledSnapshotStore<T, A>,
  need: PolledNeed<A> | null,
  listener: (snapshot: PolledSnapshot<T>) => void,
) {
  const { intervalMs, whileHidden, arg } = need ?? {}
  const heard = useEffectEvent(listener)
  useEffect(() => {
    if (intervalMs === undefined) return
    if (store.snapshot().reads > 0) heard(store.snapshot())
    return store.subscribe(() => heard(store.snapshot()), { intervalMs, whileHidden, arg, everyRead: true })
  }, [store, intervalMs, whileHidden, arg])
}
