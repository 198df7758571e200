import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { formatPlainRate } from '../../../shared/figures/counts.ts'
import { modelShortName } from '../../../shared/nodes/names.ts'
import { type Mac, SELF_MAC_KEY } from '../../serving/macs/mac.ts'
import { copyJobKey } from '../../serving/macs/transfers/copy-job.ts'
import { measureSpeed } from '../../serving/placement/placement-plan-store.ts'
import type { PlacementWay } from '../../serving/placement/placement-ways.ts'
import { wayTitle } from '../../serving/placement/way-texts.ts'
import { stopRemoteServing } from '../../serving/remote/stop-remote-serving.ts'
import { answered } from './answered.ts'
import type { Card } from './card.ts'
import { failureText, namesOf, wayWhereLabel } from './card-texts.ts'
import type { BusyMarker } from './card-work.ts'
import { cardMessages as messages } from './messages.ts'
import { type StartRefusal, startWay, stopForSwitch, stopSplitAndWait, unsavedSplitRefusal } from './start-way.ts'
import { wayEngineKind, wayIdentity } from './way-facts.ts'

/** With a Mac, a refusal by its permissions becomes the sentence that says what to turn on there. */
function refuse({ work, macs }: Card, { text, detail }: StartRefusal, mac?: Mac | null) {
  const said = mac ? macs.describeError(mac, text) : text
  work.notice.set({ tone: 'err', text: redactRelayTokens(said), detail: redactRelayTokens(detail) })
}

function operate(card: Card, action: BusyMarker['action'], way: PlacementWay, operation: () => Promise<unknown>) {
  return card.work.whileBusy({ action, way: wayIdentity(card.modelId, way) }, async () => {
    await operation().catch((error) => refuse(card, { text: failureText(card.intl, error) }, way.mac))
  })
}

function followStart({ work, intl, modelId }: Card, way: PlacementWay) {
  const follows = wayIdentity(modelId, way)
  work.startedHere.put(follows, true)
  work.notice.set({ tone: 'accent', text: intl.formatMessage(messages.started), follows, onlyFor: modelId })
}

async function startAndFollow(card: Card, way: PlacementWay, mac: Mac | null) {
  const refusal = await startWay(card, way)
  if (refusal) refuse(card, refusal, mac)
  else followStart(card, way)
}

/** False when something goes on serving. */
async function stopWhatServes(card: Card, target: PlacementWay): Promise<boolean> {
  const { intl, work } = card
  for (const { way, modelId } of card.servingNow) {
    const words = { model: modelShortName(modelId), where: wayWhereLabel(intl, way, card.engines) }
    work.notice.set({ tone: 'accent', text: intl.formatMessage(messages.switching, words) })
    try {
      await stopForSwitch(intl, way, target)
    } catch (error) {
      const reason = failureText(intl, error)
      refuse(card, { text: intl.formatMessage(messages.switchStopFailed, { ...words, reason }) })
      return false
    }
  }
  return true
}

async function switchAndStart(card: Card, way: PlacementWay) {
  await operate(card, 'run', way, async () => {
    card.work.notice.set(null)
    if (!(await stopWhatServes(card, way))) return
    if (way.kind !== 'local') return startAndFollow(card, way, way.mac)
    followStart(card, way)
    if ((await card.onMountHere(card.modelId)) === false) card.work.notice.set(null)
  })
}

export async function runWay(card: Card, way: PlacementWay) {
  const { servingNow, work, modelId } = card
  const unsaved = unsavedSplitRefusal(card, way)
  if (unsaved) return refuse(card, unsaved)
  if (servingNow.length > 0) {
    const engines = servingNow.map((entry) => wayEngineKind(entry.way))
    return card.guard(engines, wayTitle(card.intl, way), () => switchAndStart(card, way))
  }
  if (way.kind !== 'local') return switchAndStart(card, way)
  work.notice.set(null)
  work.startedHere.put(wayIdentity(modelId, way), true)
  card.onMountHere(modelId)
}

export async function stopWay(card: Card, way: PlacementWay) {
  if (way.kind === 'local') return void card.onStopHere()
  const { intl, engines, guard } = card
  const { formatMessage } = intl
  const stopBy = (stop: () => Promise<void>) => () => operate(card, 'stop', way, stop)
  if (way.kind === 'peer') {
    const action = formatMessage(messages.stopRouteAction, { name: wayWhereLabel(intl, way, engines) })
    return guard(
      ['remote'],
      action,
      stopBy(() => answered(stopRemoteServing().routeGone)),
    )
  }
  const stopSplit = stopBy(() => stopSplitAndWait(intl))
  return guard(['distributed'], formatMessage(messages.stopSplitAction), stopSplit, {
    title: formatMessage(messages.stopSplitTitle),
    message: formatMessage(messages.stopSplitMessage, { nodes: namesOf(engines.distributed?.nodes).join(', ') || '—' }),
    cancel: formatMessage(messages.keepRunning),
  })
}

const rateText = (rate: number | null | undefined) => (typeof rate === 'number' ? formatPlainRate(rate) : '—')

export function measureWay(card: Card, way: PlacementWay, placementId: string) {
  const { intl, modelId, goal, work } = card
  return operate(card, 'measure', way, async () => {
    work.notice.set(null)
    const { records } = await answered(measureSpeed(modelId, placementId, goal === 'longDocuments'), 'long')
    const record = records.find(({ workload }) => workload === 'chat') ?? records[0]
    if (record) {
      const rates = { decode: rateText(record.decodeTps), prefill: rateText(record.prefillTps) }
      work.notice.set({ tone: 'ok', text: intl.formatMessage(messages.measuredResult, rates), onlyFor: modelId })
    }
    await card.planAgain()
  })
}

/** The start stops nothing that serves: by the time the copy lands, nobody may be there to be asked. */
export function copyThenRun(card: Card, way: PlacementWay, lacking: Mac) {
  const { macs, modelId, work } = card
  if (!macs.copy(modelId, SELF_MAC_KEY, lacking.key)) return
  const key = copyJobKey(modelId, lacking.key)
  work.startsAfterCopy.put(key, wayIdentity(modelId, way))
  macs.whenCopied(key, (isPageOpen) =>
    work.whenFree(async () => {
      if (!isPageOpen()) return
      await operate(card, 'run', way, () => startAndFollow(card, way, lacking))
      await card.planAgain()
    }),
  )
}
