import { countChatNodeSets, dependOnNode, nodeRolesOf } from '../../../../shared/nodes/strategies.ts'
import type { NodeEntry, NodesConfig } from '../../../../shared/protocol/nodes.ts'
import type { RemoveNodeOptions } from '../../../serving/nodes/nodes-client.ts'
import type { ShownRefusal } from '../../../serving/nodes/not-written.ts'

export interface NodeRemovalState {
  node: NodeEntry
  alsoFromStrategies: boolean
  alsoFromChatNodeSets: boolean
  andNewChatsAuto: boolean
  andBuildsPool: boolean
  /** How many chats on this node the person has accepted to leave without one. */
  acknowledged: number | null
  refusals: readonly ShownRefusal[]
}

export const freshRemoval = (node: NodeEntry): NodeRemovalState => ({
  node,
  alsoFromStrategies: false,
  alsoFromChatNodeSets: false,
  andNewChatsAuto: false,
  andBuildsPool: false,
  acknowledged: null,
  refusals: [],
})

export const removalOptions = (state: NodeRemovalState): RemoveNodeOptions => ({
  ...(state.alsoFromStrategies && { alsoFromStrategies: true }),
  ...(state.alsoFromChatNodeSets && { alsoFromChatNodeSets: true }),
  ...(state.andNewChatsAuto && { andNewChatsAuto: true }),
  ...(state.andBuildsPool && { andBuildsPool: true }),
  ...(state.acknowledged !== null && { acknowledgedSessions: state.acknowledged }),
})

/** What a removal has to ask; null where it need not. */
interface RemovalConsents {
  /** Their names, of which none may be known. */
  strategies: string[] | null
  chatNodeSets: number | null
  newChats: boolean
  builds: boolean
  liveChats: number | null
  /** The refusals that no box answers. */
  unanswered: ShownRefusal[]
}

const ANSWERED_BY_A_BOX = ['nodeInUse', 'nodeInChatNodeSets', 'nodeIsForNewChats', 'strategyIsForBuilds']
const LIVE_CHATS = 'liveSessionsNotAcknowledged'

export function removalConsents(state: NodeRemovalState, config: NodesConfig | null): RemovalConsents {
  const { id } = state.node.def
  const refusal = (wanted: string) => state.refusals.find(({ code }) => code === wanted)
  const names = [...new Set(nodeRolesOf(config, id).map(({ strategyName }) => strategyName))]
  const sets = countChatNodeSets(config, id)
  // A consent that was given is sent with the next attempt too, so its box stays when its refusal has gone.
  const liveChats = refusal(LIVE_CHATS) ? (refusal(LIVE_CHATS)?.liveSessions ?? null) : state.acknowledged
  return {
    strategies: names.length > 0 || refusal('nodeInUse') || state.alsoFromStrategies ? names : null,
    chatNodeSets: sets > 0 || refusal('nodeInChatNodeSets') || state.alsoFromChatNodeSets ? Math.max(1, sets) : null,
    newChats: dependOnNode(config, 'forNewChats', id) || !!refusal('nodeIsForNewChats') || state.andNewChatsAuto,
    builds: dependOnNode(config, 'forBuilds', id) || !!refusal('strategyIsForBuilds') || state.andBuildsPool,
    liveChats,
    unanswered: state.refusals.filter(({ code }) =>
      code === LIVE_CHATS ? liveChats === null : !ANSWERED_BY_A_BOX.includes(code),
    ),
  }
}
