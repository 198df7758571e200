/**
 * Loads at the first call, for React's `use`. That suspends once for any promise it has not seen, even one that has long
 * been kept, unless the promise says so itself.
 */
export function loadOnce<T>(read: () => Promise<T>): () => Promise<T> {
  let loading: Promise<T> | undefined
  const load = () => {
    const promise = read()
    promise.then(
      (value) => Object.assign(promise, { status: 'fulfilled', value }),
      () => {},
    )
    return promise
  }
  return () => (loading ??= load())
}
