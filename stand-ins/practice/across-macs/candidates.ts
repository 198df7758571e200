import type {
  PlacementAction,
  PlacementCandidate,
  PlacementFit,
  PlacementKey,
} from '../../../src/shared/protocol/mlx-engine/placement.ts'
import type { Engine } from '../../engine/engine.ts'
import { refOf } from '../../engine/macs/mac.ts'
import { placementIdOf, singlePlacement } from '../../engine/macs/way.ts'
import type { PlayedModel } from '../macs/catalog.ts'
import { budgetOf, contextWindowOf } from '../macs/memory-plan.ts'
import type { PlayedMac } from '../macs/played-mac.ts'
import { playedMacsOf } from '../macs/played-macs.ts'
import { acrossRecord } from './across-record.ts'
import { gibText, planSplit, RANK, splitKindOf, splitRoomOf, sum } from './layer-plan.ts'
import { macAt, whyNotAt } from './network.ts'
import { speedFiguresOf, speedOfWay } from './way-speed.ts'

/** A way that holds less than this, of a model that could hold more, fits only at a smaller context. */
const USUAL_CONTEXT = 32_768

export type UnrankedWay = Omit<PlacementCandidate, 'outcome'>

export interface Planning {
  engine: Engine
  model: PlayedModel
  context?: number | null
  /** The model that the split holds on its Macs now. */
  splitModelId?: string
}

/** The saved split, when it is of this model and names known Macs. */
function savedSplitOf(engine: Engine, model: PlayedModel): PlacementKey | undefined {
  const { config } = acrossRecord(engine)
  if (config?.modelId !== model.id) return undefined
  const peers = config.nodes.slice(1).map(({ ssh }) => macAt(engine, ssh))
  if (!peers.every((peer) => peer !== undefined)) return undefined
  return { kind: splitKindOf(model), nodes: ['local', ...peers.map(refOf)], link: config.backend }
}

/** Each Mac alone, and all together. Pages offer the first split, so the saved one leads. */
export function placementsFor({ engine, model }: Planning): PlacementKey[] {
  const listed = playedMacsOf(engine).all.filter(({ isSelf }) => isSelf || engine.macs.isLinked)
  const saved = savedSplitOf(engine, model)
  if (listed.length === 1) return [...listed.map(singlePlacement), ...(saved ? [saved] : [])]
  const willing = listed.filter(({ nodeId }) => !engine.macs.whyUnreachable(nodeId, 'split'))
  const nodes = (willing.length > 1 ? willing : listed).map(refOf)
  const links = saved?.link === 'ring' ? ['ring'] : ['jaccl', 'ring']
  const splits = [
    ...(saved ? [saved] : []),
    ...links.map((link) => ({ kind: splitKindOf(model), nodes, link }) as const),
  ]
  return [...listed.map(singlePlacement), ...new Map(splits.map((key) => [placementIdOf(key), key])).values()]
}

/** The saved split reaches each Mac as its configuration says, which may be over ssh. */
function whyAway(
  { engine, model }: Planning,
  key: PlacementKey,
  macs: PlayedMac[],
  need?: 'chat' | 'manage' | 'split',
) {
  const nodes = isSetUp(engine, model, key) ? acrossRecord(engine).config!.nodes : []
  const whyNot = ({ nodeId }: PlayedMac, rank: number) => {
    const host = rank > 0 && nodes[rank]?.ssh
    return host && !host.startsWith('link:')
      ? whyNotAt(engine, host)
      : engine.macs.whyUnreachable(nodeId, need)?.message
  }
  return macs.map(whyNot).find(Boolean)
}

export function candidateFor(planning: Planning, key: PlacementKey): UnrankedWay | undefined {
  const { engine, model } = planning
  const macs = key.nodes.map((ref) => playedMacsOf(engine).find(ref))
  if (!macs.every((mac) => mac !== undefined)) return undefined
  const away = whyAway(planning, key, macs)
  const records = engine.macs.speeds.of(model.id, key)
  return {
    id: placementIdOf(key),
    key,
    nodeNames: macs.map(({ name }) => name),
    chips: macs.map(({ chip }) => chip),
    backend: key.link ?? 'single',
    supported: key.kind === 'single' || key.kind === splitKindOf(model),
    fit: away ? { status: 'unknown', nodes: [], detail: away } : fitOn(planning, key, macs),
    speed: away ? { basis: [] } : speedFiguresOf(speedOfWay(model.id, key, macs), key, records),
    action: actionOn(planning, key, macs),
  }
}

function actionOn(planning: Planning, key: PlacementKey, macs: PlayedMac[]): PlacementAction {
  const { engine, model } = planning
  const [first] = macs as [PlayedMac]
  const needs = key.kind !== 'single' ? (['split'] as const) : permissionsToRoute(first, model.id)
  const refusals = needs.map((need) => whyAway(planning, key, macs, need))
  const lacking = macs.find((mac) => !mac.has(model.id))
  const reason = refusals.find(Boolean) ?? (lacking && `${model.id} is not on ${lacking.name} yet.`)
  if (reason) return { kind: 'unavailable', reason }
  if (key.kind === 'single') return { kind: first.isSelf ? 'mountHere' : 'remoteSingle' }
  return { kind: 'startSplit', setupMatches: isSetUp(engine, model, key) }
}

export const isSetUp = (engine: Engine, model: PlayedModel, { nodes }: PlacementKey) =>
  savedSplitOf(engine, model)?.nodes.join() === nodes.join()

/** A model that the other Mac runs already needs no mount there. */
export const permissionsToRoute = (peer: PlayedMac, modelId: string) =>
  runs(peer, modelId) ? (['chat'] as const) : (['chat', 'manage'] as const)

export const runs = (mac: PlayedMac, modelId: string) => mac.modelId === modelId && mac.state !== 'failed'

/** A way is judged as it would be once what serves on its Macs has stopped. */
function fitOn(planning: Planning, key: PlacementKey, macs: PlayedMac[]): PlacementFit {
  const { model, splitModelId } = planning
  const isSingle = key.kind === 'single'
  const { needs, context, fitsNow } = isSingle ? singleFit(model, macs[0]!) : splitFit(planning, key, macs)
  const nodes = needs.map((need, at) => ({ name: macs[at]!.name, ...need }))
  const shorts = nodes.map(({ needBytes, budgetBytes }) => Math.max(0, needBytes - budgetBytes))
  const said = nodes.map(
    ({ name, needBytes, budgetBytes }) => `${gibText(needBytes)} of ${gibText(budgetBytes)} on ${name}`,
  )
  const detail = `It needs ${said.join(', and ')}.`
  if (sum(shorts) > 0) {
    const shortNode = nodes[shorts.indexOf(Math.max(...shorts))]!.name
    return { status: 'short', shortBytes: sum(shorts), shortNode, nodes, detail }
  }
  const isRunning = isSingle ? runs(macs[0]!, model.id) : splitModelId === model.id
  const holders = macs.flatMap((mac) => [mac.engineBytes > 0 && mac.modelId, mac.reserved.has(RANK) && splitModelId])
  const wanted = Math.min(model.nativeContext, planning.context || USUAL_CONTEXT)
  return {
    status: context < wanted ? 'smallerContext' : 'fits',
    context,
    afterStopping: fitsNow || isRunning ? undefined : [...new Set(holders.flatMap((id) => id || []))],
    nodes,
    detail,
  }
}

function singleFit(model: PlayedModel, mac: PlayedMac) {
  const room = { ...mac.room, availableBytes: mac.room.availableBytes + (mac.reserved.get(RANK) ?? 0) }
  const { needBytes } = mac.fit(model.id)
  return {
    needs: [{ needBytes, budgetBytes: budgetOf(room) }],
    context: contextWindowOf(model, mac.settings.read(), room),
    fitsNow: needBytes <= budgetOf({ ...room, availableBytes: mac.availableBytes }),
  }
}

function splitFit({ engine, model }: Planning, key: PlacementKey, macs: PlayedMac[]) {
  const wishes = isSetUp(engine, model, key) ? acrossRecord(engine).config! : {}
  const planned = (when: 'now' | 'afterStopping') =>
    planSplit(
      model,
      macs.map((mac) => splitRoomOf(mac, when)),
      wishes,
    )
  const { ranks, context } = planned('afterStopping')
  return {
    needs: ranks.map(({ withOverheadBytes, budgetBytes }) => ({ needBytes: withOverheadBytes, budgetBytes })),
    context,
    fitsNow: planned('now').fits,
  }
}
