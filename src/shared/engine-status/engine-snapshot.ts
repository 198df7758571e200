import { isAmong, isShaped, orNull } from '../checks.ts'
import { type EngineContact, isEngineContact } from './engine-contact.ts'
import type { EngineServing } from './engine-serving.ts'
import type { EngineStatusStats } from './engine-stats.ts'
import { ENGINE_KINDS, type EngineKind, isValidMeasuredState, type MeasuredRunsRead } from './measured-runs.ts'
import { redactRelayTokens } from './redact-relay-tokens.ts'

/** How often the main process and the pages read an engine's state. */
export const ENGINE_POLL_MS = 2000

const MODES = ['unknown', 'off', 'mounting', 'running', 'failed', 'reconnecting'] as const
const START_PHASES = ['makingRoom', 'loading', 'warming', 'starting', 'recovering'] as const

export type EngineMode = (typeof MODES)[number]
export type SplitStartPhase = (typeof START_PHASES)[number]

/** The main process's view of the engine that serves this Mac's chat. */
export interface EngineSnapshot {
  engine: EngineKind
  mode: EngineMode
  modelId: string | null
  /** Why no model is known. */
  modelDetail: string | null
  baseUrl: string | null
  stats: EngineStatusStats | null
  /** Why the status is not freshly read. */
  statusDetail: string | null
  measured: MeasuredRunsRead
  serving: EngineServing | null
  startPhase: SplitStartPhase | null
  failedError: string | null
  /** Of a remote engine only. */
  contact: EngineContact | null
}

export const EMPTY_SNAPSHOT: EngineSnapshot = {
  engine: 'single',
  mode: 'unknown',
  modelId: null,
  modelDetail: null,
  baseUrl: null,
  stats: null,
  statusDetail: null,
  measured: { kind: 'pending' },
  serving: null,
  startPhase: null,
  failedError: null,
  contact: null,
}

const hasSnapshotShape = isShaped({
  engine: isAmong(ENGINE_KINDS),
  mode: isAmong(MODES),
  measured: isValidMeasuredState,
  startPhase: orNull(isAmong(START_PHASES)),
  contact: orNull(isEngineContact),
})

export const isEngineSnapshot = (value: unknown): value is EngineSnapshot => hasSnapshotShape(value)

export const redactSnapshot = (snapshot: EngineSnapshot): EngineSnapshot => ({
  ...snapshot,
  baseUrl: redactRelayTokens(snapshot.baseUrl),
  statusDetail: redactRelayTokens(snapshot.statusDetail),
  failedError: redactRelayTokens(snapshot.failedError),
})

/** An engine that is only slow keeps its last figures, which must not pass for those of now. */
export const staleDetail = ({ statusDetail }: EngineSnapshot) => statusDetail && `Stale: ${statusDetail}`

/** The figures of a snapshot that is of this engine and has read it running. */
export const liveStatsOf = (snapshot: EngineSnapshot | null | undefined, engine: EngineKind) =>
  (snapshot?.engine === engine && snapshot.mode === 'running' && snapshot.stats) || null
