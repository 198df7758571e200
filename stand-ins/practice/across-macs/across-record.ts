import type { SplitConfig, SplitStatus } from '../../../src/shared/protocol/mlx-engine/split.ts'
import type { Engine } from '../../engine/engine.ts'

type EnvironmentState = 'ready' | 'absent' | 'broken' | 'noUv'
export type DeathCause = 'ended' | 'memory' | 'frozen'

/** The part "across-macs" of the world. A test may set any of it. */
interface AcrossRecord {
  config?: SplitConfig | null
  /** Vesk's Python on each Mac, by node id. One that is left out has none yet. */
  environments?: Record<string, EnvironmentState>
  /** Two more Macs are on the Link. They stay until the engine ends. */
  hasFourMacs?: boolean

  /** Saves and provisions a split of this model at once, and is taken away. */
  setsUp?: string | null
  /** The same, and the split serves at once. */
  splits?: string | null
  /** Studio serves this model to this Mac at once, and is taken away. */
  routes?: string | null
  /** This rank of the split dies now, and is taken away. */
  dies?: { rank: number; cause?: DeathCause } | null

  /** While they stand, these fail with these words: on every other Mac than this one, or for every copy. */
  provisionFailure?: string | null
  unloadFailure?: string | null
  copyFailure?: string | null
  /** What a Mac that is offline said last. */
  lastHeard?: string | null
  isLocalNetworkBlocked?: boolean
  /** RDMA is down until the link is repaired. */
  needsLinkRepair?: boolean
  /** Laid over the answer of `distributedStatus`. */
  status?: Partial<SplitStatus> | null
}

export const acrossPart = ({ world }: Pick<Engine, 'world'>) => world.part<AcrossRecord>('across-macs', () => ({}))

export const acrossRecord = (engine: Pick<Engine, 'world'>): AcrossRecord => acrossPart(engine).value

export function changeAcross(engine: Pick<Engine, 'world'>, change: AcrossRecord) {
  Object.assign(acrossRecord(engine), change)
  acrossPart(engine).changed()
}
