import type { IntlShape } from 'react-intl'
import type { SplitEvent, SplitRecord } from '../tool-calls/split-record.ts'
import { splitStopMessages as messages } from './messages.ts'

/** How a model that is split across several Macs came to stop. */
export interface SplitStop {
  /** The one whose part stopped. */
  mac?: string
  cause: 'memory' | 'frozen' | 'ended'
  /** What it had left then. */
  availableGb?: number
  totalGb?: number
  atMs: number
  /** What the engine said. */
  raw: string
  macs: readonly string[]
  modelId?: string
}

const DEATHS = ['rankDied', 'rankFrozen', 'hang', 'localNetworkBlocked', 'watchdogCritical']
const WARNINGS = ['watchdogWarn', 'watchdogCritical']

/** The stop of a split that was ready by one moment and had died by another; no moment is no limit. */
export function splitStopOfEvents(
  events: readonly SplitEvent[],
  macs: readonly string[],
  readyBy = Number.POSITIVE_INFINITY,
  diedBy = Number.POSITIVE_INFINITY,
): SplitStop | undefined {
  const ready = events.findLastIndex(({ kind, atMs }) => kind === 'ready' && atMs <= readyBy)
  if (ready < 0) return
  const since = events.slice(ready + 1).filter(({ atMs }) => atMs <= diedBy)
  const end = since.findIndex(({ kind }) => kind === 'stopRequested' || DEATHS.includes(kind))
  const death = since[end]
  if (!death || death.kind === 'stopRequested') return

  const macOf = ({ node, message }: SplitEvent) => node ?? macs.find((mac) => message.startsWith(`${mac}: `))
  const warned = since.slice(0, end).flatMap((event) => (WARNINGS.includes(event.kind) ? (macOf(event) ?? []) : []))
  const mac = macOf(death) ?? warned[0]
  const isShortOfMemory = death.kind === 'watchdogCritical' || (mac !== undefined && warned.includes(mac))
  const isFrozen = death.kind === 'rankFrozen' || death.kind === 'hang'
  return {
    mac,
    cause: isShortOfMemory ? 'memory' : isFrozen ? 'frozen' : 'ended',
    atMs: death.atMs,
    raw: death.message,
    macs,
  }
}

/** What stopped the split around an answer that was given at a moment. */
export function splitStopForTurn(record: SplitRecord, atMs: number, until?: number): SplitStop | undefined {
  const stop = splitStopOfEvents(record.events, record.macs, atMs, until)
  return stop && { ...stop, modelId: record.modelId }
}

/** What stopped the split while it answered. `live`: the stop that the split itself reports now, if any. */
export function splitStopAfterTurnStart(record: SplitRecord, live?: SplitStop): SplitStop | undefined {
  const stop = splitStopForTurn(record, record.turnStartedMs) ?? live
  return stop && stop.atMs >= record.turnStartedMs ? stop : undefined
}

export const splitStopReasonText = ({ formatMessage }: IntlShape, { mac, cause }: SplitStop): string =>
  mac ? formatMessage(messages.reason, { cause, mac }) : formatMessage(messages.reasonUnnamed, { cause })

export const splitStopHeadline = (intl: IntlShape, stop: SplitStop): string =>
  intl.formatMessage(messages.headline, { reason: splitStopReasonText(intl, stop) })

export function splitStopMemoryLine(
  { formatMessage }: IntlShape,
  { cause, mac, availableGb, totalGb }: SplitStop,
): string | undefined {
  if (cause !== 'memory' || !mac || availableGb === undefined || totalGb === undefined) return
  return formatMessage(messages.memory, { mac, available: availableGb.toFixed(1), total: totalGb.toFixed(1) })
}
