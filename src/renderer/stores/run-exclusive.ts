const tails = new Map<string, Promise<unknown>>()

/**
 * Runs a task once all earlier tasks with the same name have ended, even those in other windows. Use it for data that
 * is read, changed and written back as a whole. A task must not wait for another task with the same name, because
 * neither would ever end.
 */
export function runExclusive<T>(name: string, task: () => Promise<T>): Promise<T> {
  const runWithLock = async () => (globalThis.navigator?.locks ? await navigator.locks.request(name, task) : task())
  const done = (tails.get(name) ?? Promise.resolve()).then(runWithLock, runWithLock)
  tails.set(name, done)
  return done
}
