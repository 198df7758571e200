import { useEffect, useRef, useState } from 'react'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { fetchProviderModels, type ProviderModelsResult } from '../../foundation/models/provider-models.ts'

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
