import { useEffect, useEffectEvent, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import {
  listProvidersWithStatus,
  listSupportedModels,
  recheckProviderConnections,
} from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { cloudProviderReadiness, type ModelListing } from './cloud-providers.ts'

/** The providers that could run a benchmark, and the models of the one that is chosen. */
export function useRunProviders(chosenId: string) {
  const [providers, setProviders] = useState<readonly ProviderEntry[]>([])
  const [isListing, setListing] = useState(true)
  const [error, setError] = useState<string | null>(null)
  const [edition, setEdition] = useState(0)
  const [listing, setModels] = useState<ModelListing>({ state: 'idle' })

  const list = async ({ recheck = false } = {}): Promise<readonly ProviderEntry[]> => {
    setListing(true)
    let found: readonly ProviderEntry[] = []
    try {
      if (recheck) await recheckProviderConnections()
      found = await listProvidersWithStatus()
      setProviders(found)
      setError(null)
      setEdition((known) => known + 1)
    } catch (problem) {
      setError(`Provider configuration unavailable: ${errorText(problem)}`)
    }
    setListing(false)
    return found
  }
  const listFirst = useEffectEvent(() => void list())
  useEffect(() => listFirst(), [])

  const chosen = providers.find((provider) => provider.name === chosenId && cloudProviderReadiness(provider))
  const offeredId = chosen?.name
  const knownModels = useEffectEvent(() => chosen?.metadata.known_models.map(({ name }) => name) ?? [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each listing of the providers reads the models again
  useEffect(() => {
    if (!offeredId) return setModels({ state: 'idle' })
    let isWanted = true
    const take = (next: ModelListing) => isWanted && setModels(next)
    take({ state: 'reading' })
    listSupportedModels(offeredId).then(
      (models) => take(models.length > 0 ? { state: 'read', models } : { state: 'unlisted', catalog: knownModels() }),
      (problem) => take({ state: 'failed', error: errorText(problem), catalog: knownModels() }),
    )
    return () => {
      isWanted = false
    }
  }, [offeredId, edition])

  return { providers, isListing, error, list, chosen, listing }
}
