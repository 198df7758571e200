/** Lets callers who ask the same thing at the same time share one request. No answer is kept once it has come. */
export interface SharedRequests<T> {
  /** The request under way for this key, or else the one that `start` begins. */
  share: (key: string, start: () => Promise<T>) => Promise<T>
  /** Whoever asks from now on begins anew. Those who wait already get their answer all the same. */
  clear: () => void
}

/** With `onlyLatest`, a request for another key takes the place of the one under way. */
export function createSharedRequests<T>({ onlyLatest = false } = {}): SharedRequests<T> {
  const underWay = new Map<string, Promise<T>>()
  return {
    share: (key, start) => {
      const known = underWay.get(key)
      if (known) return known
      if (onlyLatest) underWay.clear()
      const request: Promise<T> = start().finally(() => {
        if (underWay.get(key) === request) underWay.delete(key)
      })
      underWay.set(key, request)
      return request
    },
    clear: () => underWay.clear(),
  }
}
