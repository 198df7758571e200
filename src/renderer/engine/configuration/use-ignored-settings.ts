import { useEffect, useState } from 'react'
import { isRecord } from '../../../shared/is-record.ts'
import { getInitializeResponse } from '../connection/engine-connection.ts'

/** What the last answer said, so that a control does not look usable for a moment at each visit. */
let lastKnown: readonly unknown[] = []

/** Tells the keys that the engine stores but does not act on. An engine that names none obeys them all. */
export function useIgnoredSettings(): (key: string) => boolean {
  const [keys, setKeys] = useState(lastKnown)
  useEffect(() => {
    getInitializeResponse().then(
      ({ vevevCapabilities }) => {
        const marlo = vevevCapabilities?._meta?.marlo
        if (isRecord(marlo) && Array.isArray(marlo.ignoredSettings)) lastKnown = marlo.ignoredSettings
        else if (lastKnown.length) lastKnown = []
        setKeys(lastKnown)
      },
      () => {},
    )
  }, [])
  return (key) => keys.includes(key)
}
