import { isRecord } from '../../../shared/is-record.ts'
import { fireAppEvent } from '../../engine/app-event.ts'
import { readStored, readStoredJson, writeStored, writeStoredJson } from '../../stores/page-storage.ts'

const MOUNT_PICK = 'marlo.mlxEngine.mountPick'
const LAST_LIVE = 'marlo.mlxEngine.lastLive'

type LiveWay = 'single' | 'split' | 'remote'

/** The model that the engine page offers to mount next. */
export function readMountPick(): string | null {
  const pick = readStored(MOUNT_PICK)
  return pick?.trim() ? pick : null
}

export const rememberMountPick = (modelId: string | null | undefined) => writeStored(MOUNT_PICK, modelId ?? null)

/** For whoever has started the engine, by whichever way. */
export function noteStart(modelId: string | null | undefined) {
  if (modelId) rememberMountPick(modelId)
  fireAppEvent('engine-start')
}

export const liveModelOf = (state: string | null | undefined, modelId: string | null | undefined): string | null =>
  (state === 'running' || state === 'mounting') && modelId ? modelId : null

const readLastLive = () => readStoredJson<Record<string, unknown>>(LAST_LIVE, isRecord, {})

/** The pick follows the model that became live last, on whichever way. Tells whether one just did. */
export function recordLastLive(way: LiveWay, modelId: string | null): boolean {
  const lastLive = readLastLive()
  if ((lastLive[way] ?? null) === modelId) return false
  writeStoredJson(LAST_LIVE, { ...lastLive, [way]: modelId ?? undefined })
  // Where the storage takes nothing, every read would pass for news and take the person's pick away.
  if (modelId === null || readLastLive()[way] !== modelId) return false
  rememberMountPick(modelId)
  return true
}
