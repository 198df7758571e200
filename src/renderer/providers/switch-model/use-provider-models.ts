import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { fetchProviderModels, type ProviderModelsResult } from '../../foundation/models/provider-models.ts'

/** The providers, undefined until they are read, with the way to read them again after a failure. */
export function useProviderList() {
  const [providers, setProviders] = useState<readonly ProviderEntry[]>()
  const [error, setError] = useState<string>()
  const load = useCallback(async () => {
    try {
      setProviders(await listProvidersWithStatus())
      setError(undefined)
    } catch (reason) {
      console.error('Failed to query providers:', reason)
      setError(errorText(reason))
    }
  }, [])
  useEffect(() => void load(), [load])
  return { providers, error, load }
}

/** What the provider offers, asked once for each. Undefined while it is asked, and without a provider. */
export function useProviderModels(provider: ProviderEntry | undefined): ProviderModelsResult | undefined {
  const [results, setResults] = useState<Readonly<Record<string, ProviderModelsResult>>>({})
  const asked = useRef(new Set<string>())
  useEffect(() => {
    if (!provider || asked.current.has(provider.name)) return
    asked.current.add(provider.name)
    void fetchProviderModels([provider]).then(([result]) => {
      if (result) setResults((known) => ({ ...known, [provider.name]: result }))
    })
  }, [provider])
  return provider && results[provider.name]
}
