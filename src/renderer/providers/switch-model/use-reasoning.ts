import { useRead } from '../../engine/reads/use-read.ts'
import { useDebouncedValue } from '../../foundation/kit/use-debounced-value.ts'
import { modelReasoningFlag } from '../../foundation/models/provider-metadata.ts'

/** A model's name is typed letter by letter. */
const SETTLE_MS = 400

/** Whether a model thinks before it answers. It is looked up unless it is known. */
export function useReasoning(provider: string, model: string, known: boolean | undefined): boolean {
  const isTyped = useDebouncedValue(model, SETTLE_MS) === model
  const isWanted = known === undefined && provider !== '' && model !== '' && isTyped
  const { data } = useRead(isWanted ? ['providers', 'reasoning', provider, model] : null, () =>
    modelReasoningFlag(provider, model),
  )
  return known ?? data === true
}
