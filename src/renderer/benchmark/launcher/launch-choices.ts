import { createStore, patchStore } from '../../stores/create-store.ts'
import { readSamplingDefaults } from '../../work/swarm/panel/sampling/sampling-defaults.ts'
import type { SwarmSampling } from '../../work/swarm/panel/sampling/swarm-sampling.ts'
import { BENCH_NODE_CHOICES } from './bench-node-count.ts'

export interface LaunchChoices {
  entrant: 'swarm' | 'cloud'
  provider: string
  model: string
  nodes: number
  /** Null for the person's defaults. */
  sampling: SwarmSampling | null
}

/** With what the next run starts. It outlives the page, as whoever looks something up elsewhere comes back to it. */
export const launchChoices = createStore<LaunchChoices>({
  ...{ entrant: 'swarm', provider: '', model: '' },
  nodes: BENCH_NODE_CHOICES.length,
  sampling: null,
})

export const chosenSampling = (): SwarmSampling => launchChoices.get().sampling ?? readSamplingDefaults()

export const choose = (choices: Partial<LaunchChoices>) => patchStore(launchChoices, choices)
