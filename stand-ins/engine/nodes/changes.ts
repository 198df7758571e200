import { modelChoiceOf } from '../../../src/shared/nodes/model-target.ts'
import { STRATEGY_ROLES } from '../../../src/shared/nodes/roles.ts'
import { chatNodeSetOf, countChatNodeSets, findStrategy, nodeRolesOf } from '../../../src/shared/nodes/strategies.ts'
import type { Methods } from '../../../src/shared/protocol/methods.ts'
import type {
  NodeRefusal,
  NodesConfig,
  NodesRead,
  NodesWriteResult,
  Strategy,
} from '../../../src/shared/protocol/nodes.ts'
import type { Engine } from '../engine.ts'
import { SWARM } from '../world/world.ts'
import { strategyOfSet } from './chat-node-sets.ts'
import { buildEligibility } from './eligibility.ts'
import { type Nodes, VERSION } from './nodes.ts'
import { isEnabled, readPool } from './pool.ts'
import { newFaults, refusal } from './refusals.ts'

const AUTO = { kind: 'auto' } as const
const chats = (count: number) => (count === 1 ? 'one chat' : `${count} chats`)

/** Stores the change unless something speaks against it. */
function outcome(nodes: Nodes, read: NodesRead, against: NodeRefusal[], changed: NodesConfig): NodesWriteResult {
  const version = [read.config.version, changed.version].find((each) => each !== VERSION)
  const refusals =
    version === undefined
      ? against
      : [refusal('unsupportedVersion', `This engine reads version ${VERSION} of the nodes, not ${version}.`)]
  const written = refusals.length === 0
  return { written, refusals, read: written ? nodes.store(changed) : read }
}

export function writeNodes(engine: Engine, config: NodesConfig): NodesWriteResult {
  const { nodes, world } = engine
  const read = nodes.read()
  const before = read.config
  if (config.revision !== before.revision) {
    const message = 'Your nodes were changed elsewhere in the meantime. Look at them, then try again.'
    return outcome(nodes, read, [refusal('staleRevision', message)], config)
  }
  const refusals = newFaults(before, config)
  for (const { def, pendingAdoption } of read.nodes) {
    if (!pendingAdoption && !config.defs.some(({ id }) => id === def.id))
      refusals.push(refusal('removedOutsideRemoveNode', `${def.name} is only removed from its card.`, def.id))
  }
  if (refusals.length === 0) refusals.push(...buildRefusals(engine, read, config))

  const added = config.defs.find(({ id, poolDevice }) => !poolDevice && !before.defs.some((def) => def.id === id))
  const isFirstToAnswer =
    added &&
    config.forNewChats.kind === 'auto' &&
    world.defaults.provider === SWARM &&
    !read.swarmError &&
    !readPool(world).devices.some(isEnabled)
  const forNewChats = isFirstToAnswer ? { kind: 'node' as const, id: added.id } : config.forNewChats
  return outcome(nodes, read, refusals, { ...config, forNewChats })
}

/** Builds are not pointed at a strategy that cannot serve them, nor is theirs changed into one. */
function buildRefusals(engine: Engine, read: NodesRead, config: NodesConfig): NodeRefusal[] {
  const used = (each: NodesConfig) =>
    each.forBuilds.kind === 'strategy' ? findStrategy(each, each.forBuilds.id) : undefined
  const [strategy, before] = [used(config), used(read.config)]
  const essence = (each?: Strategy) => JSON.stringify([each?.id, each?.roles])
  if (!strategy || essence(strategy) === essence(before)) return []
  const entries = config.defs.map((def) => engine.nodes.entryOf(def))
  const { reasons } = buildEligibility(engine, entries, strategy)
  return reasons.map(({ message }) =>
    refusal('buildIneligible', `Swarm builds cannot use ${strategy.name}: ${message}`, strategy.id),
  )
}

export function removeNode(
  nodes: Nodes,
  { id, ...consents }: Methods['_marlo/unstable/nodes/removeNode']['params'],
): NodesWriteResult {
  const read = nodes.read()
  const { config } = read
  const def = config.defs.find((each) => each.id === id)
  if (!def) return outcome(nodes, read, [refusal('unknownNode', `There is no node “${id}” any more.`, id)], config)

  const refusals: NodeRefusal[] = []
  const users = [...new Set(nodeRolesOf(config, id).map(({ strategyName }) => strategyName))]
  if (users.length && !consents.alsoFromStrategies)
    refusals.push(refusal('nodeInUse', `${def.name} is used by ${users.join(', ')}.`, id))
  const sets = countChatNodeSets(config, id)
  if (sets && !consents.alsoFromChatNodeSets)
    refusals.push(refusal('nodeInChatNodeSets', `${def.name} is among the nodes of ${chats(sets)}.`, id))
  const isForNewChats = config.forNewChats.kind === 'node' && config.forNewChats.id === id
  if (isForNewChats && !consents.andNewChatsAuto)
    refusals.push(refusal('nodeIsForNewChats', `New chats start on ${def.name}.`, id))
  const choice = modelChoiceOf({ kind: 'node', id })
  const liveSessions = nodes.world.sessions
    .list()
    .filter(({ facts }) => facts.provider === SWARM && facts.model === choice)
    .filter(({ facts }) => facts.type === 'user' && !facts.archivedAt).length
  if (liveSessions && consents.acknowledgedSessions !== liveSessions) {
    const message = `${def.name} answers ${chats(liveSessions)}.`
    refusals.push({ ...refusal('liveSessionsNotAcknowledged', message, id), liveSessions })
  }
  const { modelFrom } = read.nodes.find((entry) => entry.def === def)!
  const hidden = def.poolDevice && modelFrom.kind !== 'leftPool' ? [def.poolDevice] : []
  return outcome(nodes, read, refusals, {
    ...config,
    defs: config.defs.filter((each) => each !== def),
    strategies: config.strategies.flatMap((strategy) => without(strategy, id)),
    declined: [...new Set([...config.declined, ...hidden])],
    forNewChats: isForNewChats ? AUTO : config.forNewChats,
  })
}

/** A role that loses its last node follows another. A strategy stays even without any; a chat's set does not. */
function without(strategy: Strategy, id: string): Strategy[] {
  const set = chatNodeSetOf(strategy)
  if (set) {
    const nodes = set.nodes.filter((node) => node !== id)
    return nodes.length ? [strategyOfSet({ ...set, nodes })] : []
  }
  const roles = STRATEGY_ROLES.flatMap((role) => {
    const chain = strategy.roles[role]?.chain.filter(({ node }) => node !== id)
    return chain?.length ? [[role, { ...strategy.roles[role], chain }]] : []
  })
  return [{ ...strategy, roles: Object.fromEntries(roles) }]
}

export function removeStrategy(
  nodes: Nodes,
  { id, andNewChatsAuto, andBuildsPool }: Methods['_marlo/unstable/nodes/removeStrategy']['params'],
): NodesWriteResult {
  const read = nodes.read()
  const { config } = read
  const strategy = findStrategy(config, id)
  if (!strategy)
    return outcome(nodes, read, [refusal('unknownStrategy', `There is no strategy “${id}” any more.`, id)], config)
  const [isForNewChats, isForBuilds] = [config.forNewChats, config.forBuilds].map(
    (use) => use.kind === 'strategy' && use.id === id,
  )
  const refusals: NodeRefusal[] = []
  if (isForNewChats && !andNewChatsAuto)
    refusals.push(refusal('strategyIsForNewChats', `New chats start on ${strategy.name}.`, id))
  if (isForBuilds && !andBuildsPool)
    refusals.push(refusal('strategyIsForBuilds', `Swarm builds use ${strategy.name}.`, id))
  return outcome(nodes, read, refusals, {
    ...config,
    strategies: config.strategies.filter((each) => each !== strategy),
    forNewChats: isForNewChats ? AUTO : config.forNewChats,
    forBuilds: isForBuilds ? { kind: 'pool' } : config.forBuilds,
  })
}
