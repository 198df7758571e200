import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../shared/error-text.ts'
import { listProvidersWithStatus } from '../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../engine/providers/provider-entry.ts'

/** The providers, undefined until they are read, with the way to read them again. Of several reads the newest counts. */
export function useProviderList() {
  const [providers, setProviders] = useState<readonly ProviderEntry[]>()
  const [error, setError] = useState<string>()
  const asked = useRef(0)
  const load = useCallback(async () => {
    const mine = ++asked.current
    try {
      const read = await listProvidersWithStatus()
      if (mine !== asked.current) return
      setProviders(read)
      setError(undefined)
    } catch (reason) {
      console.error('Failed to load providers:', reason)
      if (mine === asked.current) setError(errorText(reason))
    }
  }, [])
  useEffect(() => void load(), [load])
  return { providers, error, load }
}
