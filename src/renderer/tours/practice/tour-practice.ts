import { canonicalKey } from '../../../shared/canonical-key.ts'
import { errorText } from '../../../shared/error-text.ts'
import { providerNodeDefinition } from '../../../shared/nodes/definitions.ts'
import { NODE_PREFIX } from '../../../shared/nodes/model-target.ts'
import { uniqueNodeId } from '../../../shared/nodes/names.ts'
import { dependOnNode } from '../../../shared/nodes/strategies.ts'
import type { NodeEntry, NodeRefusal } from '../../../shared/protocol/nodes.ts'
import type { PracticeLedger } from '../../../shared/settings.ts'
import { PRACTICE_PROVIDER_URL } from '../../foundation/tours/practice-highlights.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { compareNodes, type NodesRestored } from './compare-nodes.ts'
import { PRACTICE_MODEL, type TourPracticeStore, tourPracticeStore } from './tour-practice-store.ts'

/*
 * What the first tour makes up so that a person can practise: a provider at an address where nothing answers, and a
 * node on it. Both stand among the person's own, so a ledger is stored first that says how everything was.
 */

const NODE_NAME = 'Vesk tour practice node'

/** A tour may close while its practice data is still being made, here or in another window. */
const alone = <T>(task: () => Promise<T>) => inTurn('tour-practice', task)

/** Makes the practice provider, unless there is one already. Answers its id. */
export const beginTourPractice = (store = tourPracticeStore): Promise<string> =>
  alone(async () => {
    const ledger = (await store.readLedger()) ?? (await openLedger(store))
    const [known] = await findPracticeProviders(store)
    const providerId = known ?? (await store.createProvider())
    const { providers = [] } = ledger
    if (!providers.includes(providerId)) await store.writeLedger({ ...ledger, providers: [...providers, providerId] })
    return providerId
  })

async function openLedger(store: TourPracticeStore): Promise<PracticeLedger> {
  const nodes = await store.readNodesConfig()
  await store.writeLedger({
    version: 1,
    startedAt: new Date().toISOString(),
    nodesBefore: nodes === null ? { present: false } : { present: true, value: nodes },
    defaultsBefore: await store.readDefaults(),
  })
  const stored = await store.readLedger()
  if (!stored) throw new Error('the practice ledger could not be saved, so no practice data was made')
  return stored
}

/** Their address tells them, so that they are found without a ledger too. */
async function findPracticeProviders(
  store: TourPracticeStore,
  onUnreadable = (failure: unknown): void => {
    throw failure
  },
): Promise<string[]> {
  const found: string[] = []
  for (const id of await store.listCustomProviders()) {
    try {
      if ((await store.readProviderUrl(id)) === PRACTICE_PROVIDER_URL) found.push(id)
    } catch (failure) {
      // One that was deleted in the meantime has no address. Any other may be what is looked for.
      if ((await store.listCustomProviders()).includes(id)) onUnreadable(failure)
    }
  }
  return found
}

/** Makes the node that the person was to make. Answers its id. */
export const ensurePracticeNode = (providerId: string, store = tourPracticeStore): Promise<string> =>
  alone(async () => {
    if (!(await store.readLedger()) || !(await findPracticeProviders(store)).includes(providerId))
      throw new Error('the practice provider is gone; start the tour again')
    const { config } = await store.readNodes()
    const made = config.defs.find(({ provider }) => provider === providerId)
    if (made) return made.id
    const id = uniqueNodeId(NODE_NAME, [...config.defs.map((def) => def.id), ...config.declined])
    const definition = { name: NODE_NAME, kind: 'endpoint', model: PRACTICE_MODEL, provider: providerId } as const
    const { refusals } = await store.saveNode(providerNodeDefinition(id, definition), config)
    assertNotRefused(refusals)
    return id
  })

function assertNotRefused(refusals: readonly NodeRefusal[]) {
  if (refusals.length > 0) throw new Error(JSON.stringify(refusals).slice(0, 300))
}

async function removePracticeNode(store: TourPracticeStore, id: string) {
  const { config } = await store.readNodes()
  const consents = {
    alsoFromStrategies: true,
    alsoFromChatNodeSets: true,
    andNewChatsAuto: dependOnNode(config, 'forNewChats', id),
    andBuildsPool: dependOnNode(config, 'forBuilds', id),
  }
  let { refusals } = await store.removeNode(id, consents)
  // Chats that were tried on it are told at their next message that it has gone.
  const liveSessions = refusals[0]?.liveSessions
  if (liveSessions && refusals.every(({ code }) => code === 'liveSessionsNotAcknowledged'))
    ({ refusals } = await store.removeNode(id, { ...consents, acknowledgedSessions: liveSessions }))
  assertNotRefused(refusals)
}

interface PracticeCleanupReport {
  /** There was nothing to clean. */
  nothing: boolean
  removedNodes: string[]
  removedProviders: string[]
  nodesRestored: NodesRestored
  defaultsRestored: boolean
  /** Each names the step that failed. */
  errors: string[]
}

type Defaults = PracticeLedger['defaultsBefore']

const isSameDefaults = (a: Defaults, b: Defaults) => a.providerId === b.providerId && a.modelId === b.modelId

/**
 * Removes all that was made up, and puts back what it changed of the person's own. What fails is in the report, and
 * the ledger then stays for the next attempt.
 */
export const cleanTourPractice = (store = tourPracticeStore): Promise<PracticeCleanupReport> =>
  alone(() => clean(store))

async function clean(store: TourPracticeStore): Promise<PracticeCleanupReport> {
  const report: PracticeCleanupReport = {
    nothing: false,
    removedNodes: [],
    removedProviders: [],
    nodesRestored: 'untouched',
    defaultsRestored: false,
    errors: [],
  }
  const { errors } = report
  const failed = (step: string) => (failure: unknown) => void errors.push(`${step}: ${errorText(failure)}`)
  /** False when it failed. */
  const attempt = (step: string, task: () => Promise<unknown>) =>
    task().then(
      () => true,
      (failure) => {
        failed(step)(failure)
        return false
      },
    )

  const ledger = await store.readLedger().catch(failed('read ledger'))
  const found = (await findPracticeProviders(store, failed('find providers')).catch(failed('find providers'))) ?? []
  if (!ledger && found.length === 0 && errors.length === 0) return { ...report, nothing: true }

  const practiceProviders = new Set([...found, ...(ledger?.providers ?? [])])
  const defaults = ledger && (await store.readDefaults().catch(failed('read defaults')))

  let ownNodes: string[] | undefined
  const areNodesRemoved = await attempt('remove nodes', async () => {
    const { nodes } = await store.readNodes()
    const isPractice = ({ def: { provider } }: NodeEntry) => !!provider && practiceProviders.has(provider)
    ownNodes = nodes.filter((node) => !isPractice(node)).map(({ def }) => def.id)
    for (const { def } of nodes.filter(isPractice)) {
      await removePracticeNode(store, def.id)
      report.removedNodes.push(def.id)
    }
  })

  if (ledger && defaults) {
    // An earlier attempt may have removed the node already.
    const isPractice = ({ providerId, modelId }: Defaults) =>
      (providerId !== null && practiceProviders.has(providerId)) ||
      (modelId?.startsWith(NODE_PREFIX) && ownNodes && !ownNodes.includes(modelId.slice(NODE_PREFIX.length)))
    await attempt('restore defaults', async () => {
      const before = ledger.defaultsBefore
      // What the person has chosen since stays.
      if (!isSameDefaults(defaults, before) && !isPractice(defaults)) return
      if (isSameDefaults(await store.readDefaults(), before)) return
      if (before.providerId === null) await store.clearDefaults()
      else await store.saveDefaults(before.providerId, before.modelId)
      report.defaultsRestored = true
    })
  }

  if (ledger && errors.length === 0)
    await attempt('restore nodes config', async () => {
      const now = await store.readNodesConfig()
      const { value } = ledger.nodesBefore
      const restored = compareNodes(ledger.nodesBefore, now)
      if (restored === 'removed-key') await store.removeNodesConfig()
      if (restored === 'exact' && canonicalKey(now) !== canonicalKey(value)) await store.writeNodesConfig(value)
      report.nodesRestored = restored
    })

  // A node must not outlive its provider: by that it is found.
  if (areNodesRemoved)
    for (const id of found)
      if (await attempt(`delete provider ${id}`, () => store.deleteProvider(id))) report.removedProviders.push(id)

  if (errors.length === 0) await attempt('clear ledger', () => store.writeLedger(null))
  return report
}
