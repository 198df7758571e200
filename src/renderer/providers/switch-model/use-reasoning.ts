import { useEffect, useState } from 'react'
import { modelReasoningFlag } from '../../foundation/models/provider-metadata.ts'

/** A model's name is typed letter by letter. */
const SETTLE_MS = 400

/** Whether a model thinks before it answers. It is looked up unless it is known. */
export function useReasoning(provider: string, model: string, known: boolean | undefined): boolean {
  const key = `${provider}/${model}`
  const [found, setFound] = useState<{ key: string; reasons: boolean }>()
  const isWanted = known === undefined && provider !== '' && model !== ''
  useEffect(() => {
    if (!isWanted) return
    let isCurrent = true
    const timer = setTimeout(async () => {
      const reasons = await modelReasoningFlag(provider, model)
      if (isCurrent) setFound({ key, reasons: reasons === true })
    }, SETTLE_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [isWanted, provider, model, key])
  return known ?? (found?.key === key && found.reasons)
}
