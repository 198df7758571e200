import type { IntlShape } from 'react-intl'
import type { BenchmarkFamily } from '../../../shared/benchmark/families.ts'
import type { RunOrder } from '../../../shared/benchmark/live-run.ts'
import { readIfMissing } from '../../engine-client/reads/reads.ts'
import { saveAndReadModelFields } from '../../providers/cloud/use-model-fields.ts'
import { waitForHostPinSave } from '../../providers/openrouter/use-host-pin.ts'
import type { SwarmSampling } from '../../work/swarm/panel/sampling/swarm-sampling.ts'
import { MAX_BENCH_NODES, MAX_NODES_READ_KEY, readMaxNodes } from './bench-node-count.ts'
import type { LaunchChoices } from './launch-choices.ts'
import { resolveSpendLimit } from './spend-limit.ts'

/**
 * Returns all settings that the set-up shows for the next run, once they have been read and saved. Throws with the
 * reason if that fails.
 */
export async function prepareRunOrder(
  family: BenchmarkFamily,
  { entrant, provider, model: typedModel, nodes, sampling, limit }: LaunchChoices & { sampling: SwarmSampling },
  intl: IntlShape,
): Promise<RunOrder> {
  const isVivod = family === 'forge'
  // If the pool can't be read, we don't know its size, so allow the largest fleet.
  if (!isVivod && entrant === 'swarm')
    return {
      nodes: Math.min(nodes, await readIfMissing(MAX_NODES_READ_KEY, readMaxNodes).catch(() => MAX_BENCH_NODES)),
      sampling,
    }
  const model = typedModel.trim()
  const modelFields = await saveAndReadModelFields(provider, model, intl)
  if (provider === 'openrouter') await waitForHostPinSave()
  const choice = { provider, model, modelFields }
  return {
    nodes: 1,
    sampling: {},
    choice: isVivod
      ? { ...choice, tier: 'forge-2.0' }
      : { ...choice, tier: 'sb-7.2', maxUsd: await resolveSpendLimit(limit) },
  }
}
