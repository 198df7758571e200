import { useEffect, useState } from 'react'
import { listSupportedModels } from '../../../engine/providers/provider-calls.ts'
import { READING, type Reading } from '../../../serving/nodes/card/node-card-facts.ts'
import { readingOf } from '../../../serving/nodes/card/use-node-reads.ts'

/** What a provider lists; nothing is asked without one. */
export function useProviderModels(providerId: string | null): Reading<string[]> {
  const [known, setKnown] = useState<{ providerId: string; read: Reading<string[]> }>()
  useEffect(() => {
    if (!providerId) return
    let isCurrent = true
    void readingOf(listSupportedModels(providerId)).then((read) => isCurrent && setKnown({ providerId, read }))
    return () => {
      isCurrent = false
    }
  }, [providerId])
  return known?.providerId === providerId ? known.read : READING
}
