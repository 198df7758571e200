const tails = new Map<string, Promise<unknown>>()

/**
 * Runs a task when the earlier ones of its name have ended, those of other windows too: for what is read, changed and
 * written whole. A task must not wait for another of the same name.
 */
export function inTurn<T>(name: string, task: () => Promise<T>): Promise<T> {
  const alone = async () => (globalThis.navigator?.locks ? await navigator.locks.request(name, task) : task())
  const done = (tails.get(name) ?? Promise.resolve()).then(alone, alone)
  tails.set(name, done)
  return done
}
