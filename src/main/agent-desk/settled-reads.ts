import { stat } from 'node:fs/promises'

/** Some file systems date what is written to the second or two, so only what has rested for longer is known by its date. */
const SETTLED_MS = 3000
/** As many paths as a few desks have. */
const MOST = 32

/**
 * Desks are read every few seconds, and most of what they hold never changes. What was made of a file or a folder is
 * given again for as long as nothing is written there.
 */
const known = new Map<string, { stamp: string; value: unknown }>()

export async function readSettled<T>(path: string, read: () => Promise<T>): Promise<T> {
  const info = await stat(path).catch(() => null)
  const stamp = info && `${info.ino} ${info.size} ${info.mtimeMs}`
  const before = known.get(path)
  known.delete(path)
  const value = before && before.stamp === stamp ? (before.value as T) : await read()
  if (stamp && Date.now() - info.mtimeMs > SETTLED_MS) known.set(path, { stamp, value })
  const [oldest] = known.keys()
  if (known.size > MOST && oldest) known.delete(oldest)
  return value
}
