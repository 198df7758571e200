import { useEffect, useState } from 'react'
import { readEngineTraits } from '../connection/read-engine-traits.ts'

/** What the last answer said, so that a control does not look usable for a moment at each visit. */
let lastKnown: readonly unknown[] = []

/** Tells the keys that the engine stores but does not act on. An engine that names none obeys them all. */
export function useIgnoredSettings(): (key: string) => boolean {
  const [keys, setKeys] = useState(lastKnown)
  useEffect(() => {
    readEngineTraits().then(
      ({ ignoredSettings }) => {
        if (Array.isArray(ignoredSettings)) lastKnown = ignoredSettings
        else if (lastKnown.length) lastKnown = []
        setKeys(lastKnown)
      },
      () => {},
    )
  }, [])
  return (key) => keys.includes(key)
}
