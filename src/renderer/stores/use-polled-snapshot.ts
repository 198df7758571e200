import { useCallback, useSyncExternalStore } from 'react'
import type { PolledNeed, PolledSnapshot, PolledSnapshotStore } from './polled-store.ts'

const noop = () => () => {}

/**
 * Returns the store's snapshot, and keeps it up to date while the component is mounted. If `need` is null, reads
 * nothing and returns null.
 */
export function usePolledSnapshot<T, A>(
  store: PolledSnapshotStore<T, A>,
  need: PolledNeed<A> | null,
): PolledSnapshot<T> | null {
  const { intervalMs = 0, whileHidden = false, arg = null } = need ?? {}
  const isNeeded = need !== null
  const subscribe = useCallback(
    (listener: () => void) => store.subscribe(listener, { intervalMs, whileHidden, arg }),
    [store, intervalMs, whileHidden, arg],
  )
  return useSyncExternalStore(isNeeded ? subscribe : noop, () => (isNeeded ? store.snapshot() : null))
}
