import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { ENGINE_POLL_MS } from '../../../../shared/engine-status/engine-snapshot.ts'
import { errorText } from '../../../../shared/error-text.ts'
import type { EngineModel } from '../../../../shared/protocol/mlx-engine/models.ts'
import { listEngineModels } from '../../../serving/local-engine/models-client.ts'
import { useEngineStatus } from '../../../serving/macs/engine-status-store.ts'
import { usePoolLookup } from '../../../serving/pool/pool-lookup.ts'
import { runningServedModelId, splitHoldsEngine, splitServedModelId } from '../../../serving/readiness/engine-facts.ts'
import { useDistributedStatus } from '../../../serving/split/split-status-store.ts'
import { poolMessages as messages } from './messages.ts'

/** The models of this Mac, read once when they are first wanted; null until then. */
export function useLocalModels(isWanted: boolean) {
  const [read, setRead] = useState<{ models: EngineModel[] | null; error: string | null }>({
    models: null,
    error: null,
  })
  const { formatMessage } = useIntl()
  const isDue = isWanted && !read.models
  useEffect(() => {
    if (!isDue) return
    listEngineModels().then(
      ({ models }) => setRead({ models, error: null }),
      (error) => setRead({ models: [], error: errorText(error, formatMessage(messages.modelsUnread)) }),
    )
  }, [isDue, formatMessage])
  return read
}

/** What this Mac serves now, and what tells which device that counts as. */
export function useLocalServing() {
  const lookup = usePoolLookup(true)
  const { status } = useEngineStatus(true, ENGINE_POLL_MS)
  const split = useDistributedStatus()
  return {
    served: splitHoldsEngine(split) ? splitServedModelId(split) : runningServedModelId(status),
    settings: lookup.state === 'ready' ? lookup.settings : null,
    intent: lookup.state === 'ready' ? lookup.intent : null,
  }
}
