import { useEffect, useState } from 'react'
import { listProvidersWithStatus } from '../../../engine/providers/provider-calls.ts'
import type { SelectOption } from '../../../foundation/kit/searchable-select.tsx'
import { fetchProviderModels } from '../../../foundation/models/provider-models.ts'

interface ModelLists {
  state: 'loading' | 'loaded' | 'failed'
  providers: SelectOption[]
  /** By provider; one whose list could not be read is missing. */
  models: Map<string, string[]>
}

/** The configured providers and then their models, read once. */
export function useModelLists(): ModelLists {
  const [lists, setLists] = useState<ModelLists>({ state: 'loading', providers: [], models: new Map() })

  useEffect(() => {
    const note = (news: Partial<ModelLists>) => setLists((known) => ({ ...known, ...news }))
    async function load() {
      const configured = (await listProvidersWithStatus()).filter(({ is_configured }) => is_configured)
      note({
        providers: configured.map(({ name, metadata }) => ({ value: name, label: metadata.display_name || name })),
      })
      const models = new Map<string, string[]>()
      for (const result of await fetchProviderModels(configured))
        if (result.models) models.set(result.provider.name, [...new Set(result.models.map(({ name }) => name))])
      note({ state: 'loaded', models })
    }
    load().catch((error) => {
      console.error('Failed to load providers:', error)
      note({ state: 'failed' })
    })
  }, [])

  return lists
}
