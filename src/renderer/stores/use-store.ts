import { useSyncExternalStore } from 'react'
import type { Store } from './create-store.ts'

type ReadableStore<T> = Pick<Store<T>, 'get' | 'subscribe'>

/**
 * The store's value, or what `select` takes from it. The component renders again only when that changes, so a selection
 * must be a plain value or a part of the store's own.
 */
export function useStore<T>(store: ReadableStore<T>): T
export function useStore<T, S>(store: ReadableStore<T>, select: (value: T) => S): S
export function useStore<T>(store: ReadableStore<T>, select: (value: T) => unknown = (value) => value) {
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}
