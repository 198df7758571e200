import type { PlacementKey } from '../../../src/shared/protocol/mlx-engine/placement.ts'
import type { Turn } from '../turns/turn.ts'
import { type Mac, refOf } from './mac.ts'

/** How a request went. One that was cut says why. */
export type Served =
  | { cut: string }
  | { promptTokens: number; completionTokens: number; prefillTps: number; decodeTps: number; ttftMs: number }

/** A running inference engine. */
export interface InferenceServer {
  readonly baseUrl: string
  /** Where another Mac reaches it. It holds a token. */
  readonly relayUrl: string
  readonly servedModelId: string
  readonly contextWindow: number
  readonly capacity: number
  readonly activeRequests: number
  serve(turn: Turn, options: { isRelayed: boolean }): Promise<Served>
}

/** A model that runs, and where: on one Mac, or across several. */
export interface Way {
  placement: PlacementKey
  macs: Mac[]
  modelId: string
  server: InferenceServer
  /** Said before the failure when an answer is cut. */
  lastWords?: (turn: Turn) => string
}

export const singlePlacement = (mac: Mac): PlacementKey => ({ kind: 'single', nodes: [refOf(mac)] })

export const placementIdOf = ({ kind, nodes, link }: PlacementKey) =>
  [kind, ...(link ? [link] : []), nodes.join('+')].join(':')

/** The other Mac, when it serves alone. */
export const peerOf = ({ placement, macs }: Way) =>
  placement.kind === 'single' ? macs.find(({ isSelf }) => !isSelf) : undefined
