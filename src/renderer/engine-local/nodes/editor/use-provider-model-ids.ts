import { listSupportedModels } from '../../../engine-client/providers/provider-calls.ts'
import type { ReadResult } from '../../../serving/nodes/card/node-card-facts.ts'
import { useReadResult } from '../../../serving/nodes/card/use-read-results.ts'

/** Returns the models that a provider lists. Without a provider, no request is sent. */
export const useProviderModelIds = (providerId: string | null): ReadResult<string[]> =>
  useReadResult(providerId ? ['providers', 'supported-models', providerId] : null, () =>
    listSupportedModels(providerId!),
  )
