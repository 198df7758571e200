import type { BenchmarkFamily } from '../../../shared/benchmark/families.ts'
import type { RunOrder } from '../../../shared/benchmark/live-run.ts'
import { tierForRun, tierOf } from '../../../shared/benchmark/tiers.ts'
import { createStore, patchStore } from '../../stores/create-store.ts'
import type { SwarmSampling } from '../../work/swarm/panel/sampling/swarm-sampling.ts'
import { BENCH_NODE_CHOICES } from './bench-node-count.ts'

export interface LaunchChoices {
  entrant: 'swarm' | 'cloud'
  provider: string
  model: string
  nodes: number
  /** Null for the person's defaults. */
  sampling: SwarmSampling | null
  /** The spending limit as it was typed, null for the saved one. */
  limit: string | null
}

/**
 * With what the next run starts. Only the person's own hand in this window writes it: what runs meanwhile, or is scored,
 * has values of its own. It outlives the page, as whoever looks something up elsewhere comes back to it.
 */
export const launchChoices = createStore<LaunchChoices>({
  ...{ entrant: 'swarm', provider: '', model: '' },
  nodes: BENCH_NODE_CHOICES.length,
  ...{ sampling: null, limit: null },
})

export const choose = (choices: Partial<LaunchChoices>) => patchStore(launchChoices, choices)

/** What the set-up shows: the person's choices or, locked, those with which a run goes on. */
export interface ShownChoices extends LaunchChoices {
  isOfRun?: boolean
  modelFields?: Record<string, string | number>
}

/** A run of the other family has no place in this one's set-up. */
export function shownChoices(own: LaunchChoices, order: RunOrder | null, family: BenchmarkFamily): ShownChoices {
  if (!order || tierOf(tierForRun(order.choice)).family !== family) return own
  const { nodes, sampling, choice } = order
  if (!choice) return { ...own, isOfRun: true, entrant: 'swarm', nodes, sampling }
  const { provider, model, modelFields = {}, maxUsd } = choice
  const limit = maxUsd?.toString() ?? ''
  return { ...own, isOfRun: true, entrant: 'cloud', provider, model, modelFields, limit }
}
