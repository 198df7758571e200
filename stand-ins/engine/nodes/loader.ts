import type { ProviderErrorInfo } from '../../../src/shared/protocol/engine-meta.ts'
import type {
  EnsureServingAnswer,
  LoadHistory,
  NodeEntry,
  NodesResidency,
  RoleChain,
  ServingOtherFacts,
} from '../../../src/shared/protocol/nodes.ts'
import type { Turn } from '../turns/turn.ts'
import type { Session } from '../world/sessions.ts'
import type { Device } from './pool.ts'

/** Why a node does not take a turn. The next one of the chain is asked. */
export class PassedOver extends Error {
  override name = 'PassedOver'

  constructor(
    reason: string,
    readonly facts: {
      /** The same in the words that pages read out of an answer, where they know some. */
      words?: string
      servingOther?: ServingOtherFacts
      /** It can read this many tokens, and the conversation is longer. */
      reads?: number
      /** Stands before the refusals when no other node takes the turn. */
      lastWords?: string
      /** Its provider was asked, and failed. */
      failure?: ProviderErrorInfo
      /** Nobody was there to ask, perhaps for want of a network. */
      isAway?: boolean
    } = {},
  ) {
    super(reason)
  }
}

/** Who asks for a node, and by which rules. */
export interface Demand {
  /** The turn's own chat, or that of its helper. */
  session: Session
  turn: Turn
  chain: RoleChain
}

/** A node that is ready for a turn. */
export interface Seat {
  answer: (turn: Turn) => Promise<void>
  /** The turn is done with it. */
  leave?: () => void
  contextWindow?: number
  loadedMs?: number
}

/** What runs the models of MLX nodes. */
export interface Loader {
  /** The Mac of a pool device that is not on this one, and the model that its name stands for there. */
  locate: (device: Device) => { mac: string; model: string }
  stateOf: (node: NodeEntry, demand: Demand) => 'servable' | 'busy' | 'notLoaded' | PassedOver
  /** Loads the model first where it has to. Rejects with `PassedOver`. */
  seat: (node: NodeEntry, demand: Demand) => Promise<Seat>
  residency: (nodes: NodeEntry[]) => NodesResidency
  loadHistory: (node: NodeEntry) => LoadHistory
  ensureServing: (node: NodeEntry, sessionId?: string) => EnsureServingAnswer | Promise<EnsureServingAnswer>
  takeOverNow: (node: NodeEntry, sessionId: string) => boolean
}

const REASON = 'This engine serves no models on this computer, so a node on a Mac cannot run here.'

export const noLoader: Loader = {
  locate: ({ host, model_id }) => ({ mac: `link:${host}`, model: model_id }),
  stateOf: () => new PassedOver(REASON),
  seat: () => Promise.reject(new PassedOver(REASON)),
  residency: (nodes) => ({
    nodes: nodes.map(({ def }) => ({ node: def.id, residency: { kind: 'refusedLastTime', reason: REASON } })),
    loaderInstalled: false,
    displaced: [],
    behindSwitches: [],
  }),
  loadHistory: () => ({ groups: [], storeErrors: [], path: '' }),
  ensureServing: () => ({ kind: 'refused', code: 'loaderAbsent', reason: REASON }),
  takeOverNow: () => false,
}
