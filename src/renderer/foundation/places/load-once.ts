/**
 * Returns a function that loads on its first call, for use with React's `use`. React suspends once for every promise
 * that it hasn't seen before, even if the promise was fulfilled long ago. The promise's `status` prevents that.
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
