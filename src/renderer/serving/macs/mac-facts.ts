import type { EngineActivity } from '../../../shared/engine-status/engine-readings.ts'
import type { EngineModel, ModelFolderRead, ModelsListing } from '../../../shared/protocol/mlx-engine/models.ts'
import type { MlxEngineStatus } from '../../../shared/protocol/mlx-engine/status.ts'

/** What was last read of one Mac. A failed read sets its error and leaves the last good value. */
export interface MacFacts {
  status: MlxEngineStatus | null
  statusError: string | null
  /** Null until the folder has been read. */
  models: EngineModel[] | null
  modelsError: string | null
  modelsSlow: ModelFolderRead[]
  modelsUnreadable: ModelFolderRead[]
  disk: { availableBytes: number; totalBytes: number } | null
  /** Known only of this Mac, as is the speed. */
  activity: EngineActivity | null
  decodeTps: number | null
}

export const EMPTY_FACTS: MacFacts = {
  status: null,
  statusError: null,
  models: null,
  modelsError: null,
  modelsSlow: [],
  modelsUnreadable: [],
  disk: null,
  activity: null,
  decodeTps: null,
}

/** What was last read of a Mac's models folders. */
export type FoldersRead = Pick<MacFacts, 'models' | 'modelsError' | 'modelsSlow' | 'modelsUnreadable'>

export const foldersReadOf = ({ models, stillReading, unreadable }: ModelsListing): FoldersRead => ({
  models,
  modelsError: null,
  modelsSlow: stillReading ?? [],
  modelsUnreadable: unreadable ?? [],
})

/** Until every folder has answered, a model that is not listed may be there. */
export const areFoldersRead = ({ models, modelsSlow, modelsUnreadable }: Omit<FoldersRead, 'modelsError'>) =>
  models !== null && modelsSlow.length + modelsUnreadable.length === 0

/**
 * Whether a model may be there though it is not listed. One folder among several that cannot be read, such as a disk's
 * own, is no reason to offer nothing.
 */
export const mayHoldUnlisted = ({ models, modelsSlow, modelsUnreadable }: Omit<FoldersRead, 'modelsError'>) =>
  models === null ||
  modelsSlow.some(({ fromLastRead }) => !fromLastRead) ||
  (models.length === 0 && modelsUnreadable.length > 0)

/** What is shown of a Mac is as old as its oldest part. `statusAt` is null until a status has been read. */
export const factsReadAt = (rosterAt: number | null, statusAt: number | null) =>
  rosterAt === null || statusAt === null ? (rosterAt ?? statusAt) : Math.min(rosterAt, statusAt)

const STALE_AFTER_MS = 10_000

/** Null while it is fresh. */
export const staleAgeSeconds = (since: number | null, now: number) =>
  since === null || now - since <= STALE_AFTER_MS ? null : Math.floor((now - since) / 1000)
