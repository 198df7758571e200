import type { ReadKey } from '../../engine/reads/subjects.ts'
import { useRead } from '../../engine/reads/use-read.ts'

/** Shares one read of a file among all who ask. One that gives nothing is forgotten, so that the next is made anew. */
export function cachedRead(
  cache: Map<string, Promise<string | null>>,
  key: string,
  read: () => Promise<string | null>,
): Promise<string | null> {
  const known = cache.get(key)
  if (known) return known
  const pending: Promise<string | null> = read()
    .catch(() => null)
    .then((url) => {
      if (!url && cache.get(key) === pending) cache.delete(key)
      return url
    })
  cache.set(key, pending)
  return pending
}

/** The address that `read` gives. Without a key nothing is read. */
export function useReadUrl(key: ReadKey | null, read: () => Promise<string | null>) {
  const { data, isRead } = useRead(key, read)
  return { url: data || undefined, loading: key !== null && !isRead, done: isRead }
}
