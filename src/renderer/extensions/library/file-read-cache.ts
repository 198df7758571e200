import { useEffect, useState } from 'react'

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

/** The address that `read` gives, which must stay the same function. Without one nothing is read. */
export function useReadUrl(read: (() => Promise<string | null>) | undefined) {
  const [ended, setEnded] = useState<{ read: unknown; url: string | null }>()
  useEffect(() => {
    let isWanted = true
    read?.().then((url) => isWanted && setEnded({ read, url }))
    return () => {
      isWanted = false
    }
  }, [read])
  const done = read !== undefined && ended?.read === read
  return { url: (done && ended.url) || undefined, loading: read !== undefined && !done, done }
}
