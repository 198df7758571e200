import { useEffect, useState } from 'react'
import { isModelsListingComplete, listEngineModels } from '../../../serving/local-engine/models-client.ts'

export type ModelPresence = { kind: 'here'; sizeBytes: number } | { kind: 'absent' | 'unknown' }

const UNKNOWN: ModelPresence = { kind: 'unknown' }

async function readModelPresence(modelId: string): Promise<ModelPresence> {
  const listing = await listEngineModels().catch(() => null)
  const model = listing?.models.find(({ id }) => id === modelId)
  if (model?.complete) return { kind: 'here', sizeBytes: model.sizeBytes }
  return model || (listing && isModelsListingComplete(listing)) ? { kind: 'absent' } : UNKNOWN
}

/** Whether this Mac has the whole of a model. */
export function useModelPresence(modelId: string | null): ModelPresence {
  const [known, setKnown] = useState<{ modelId: string; presence: ModelPresence }>()
  useEffect(() => {
    if (!modelId) return
    let isCurrent = true
    void readModelPresence(modelId).then((presence) => isCurrent && setKnown({ modelId, presence }))
    return () => {
      isCurrent = false
    }
  }, [modelId])
  return known?.modelId === modelId ? known.presence : UNKNOWN
}
