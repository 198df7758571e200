import { useCallback, useEffect, useState } from 'react'
import { errorText } from '../../shared/error-text.ts'
import { listProvidersWithStatus } from '../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../engine/providers/provider-entry.ts'

/** The providers, undefined until they are read, with the way to read them again after a failure. */
export function useProviderList() {
  const [providers, setProviders] = useState<readonly ProviderEntry[]>()
  const [error, setError] = useState<string>()
  const load = useCallback(async () => {
    try {
      setProviders(await listProvidersWithStatus())
      setError(undefined)
    } catch (reason) {
      console.error('Failed to load providers:', reason)
      setError(errorText(reason))
    }
  }, [])
  useEffect(() => void load(), [load])
  return { providers, error, load }
}
