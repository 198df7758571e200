/**
 * Returns a function that runs jobs one after the other, in the order of the calls. A failed job doesn't stop the next
 * ones.
 */
export function createSerialQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => Promise<T>): Promise<T> => {
    const mine = last.then(work)
    last = mine.catch(() => {})
    return mine
  }
}
