import { useEffect, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { listSupportedModels } from '../../../engine/providers/provider-calls.ts'
import { READING, type Reading } from '../../../serving/nodes/card/node-card-facts.ts'

/** What a provider lists; nothing is asked without one. */
export function useProviderModels(providerId: string | null): Reading<string[]> {
  const [known, setKnown] = useState<{ providerId: string; read: Reading<string[]> }>()
  useEffect(() => {
    if (!providerId) return
    let isCurrent = true
    const take = (read: Reading<string[]>) => isCurrent && setKnown({ providerId, read })
    listSupportedModels(providerId).then(
      (value) => take({ kind: 'read', value }),
      (error) => take({ kind: 'failed', error: errorText(error) }),
    )
    return () => {
      isCurrent = false
    }
  }, [providerId])
  return known?.providerId === providerId ? known.read : READING
}
