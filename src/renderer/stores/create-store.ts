/** A value that several places read and follow. It is replaced, never changed in place. */
export interface Store<T> {
  get: () => T
  /** Tells the listeners, unless it is the same value as before. */
  set: (next: T) => void
  subscribe: (listener: () => void) => () => void
}

export function createStore<T>(initial: T): Store<T> {
  let value = initial
  const listeners = new Set<() => void>()
  return {
    get: () => value,
    set: (next) => {
      if (Object.is(next, value)) return
      value = next
      for (const listener of [...listeners]) listener()
    },
    subscribe: (listener) => {
      const own = () => listener()
      listeners.add(own)
      return () => {
        listeners.delete(own)
      }
    },
  }
}

/** Changes some members of a store's record. Nobody is told when they are what they were. */
export function patchStore<T extends object>(store: Store<T>, changed: Partial<T>): void {
  const before = store.get()
  if (Object.entries(changed).some(([key, value]) => before[key as keyof T] !== value))
    store.set({ ...before, ...changed })
}
