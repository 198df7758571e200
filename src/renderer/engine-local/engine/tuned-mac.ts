import type { ReactNode } from 'react'
import type { EngineSamplingDefaults } from '../../../shared/engine-status/engine-stats.ts'
import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import type { MlxEngineStatus } from '../../../shared/protocol/mlx-engine/status.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import type { FoldersRead } from '../../serving/macs/mac-facts.ts'
import type { SaveSettings } from './use-engine-settings.ts'

/** The Mac whose settings the sampling and memory tabs edit, and what they can do with it. */
export interface TunedMac {
  mac: Mac
  /** Empty while there is no other Mac to choose. */
  macPicker: ReactNode
  /** The person has begun to edit: these tabs no longer follow whichever Mac serves. */
  keepMac: () => void
  status: MlxEngineStatus | null
  settings: MlxEngineSettings | null
  /** Why `settings` could not be read. */
  settingsError: string | null
  folders: FoldersRead
  /** Of the engine that serves chat now, whichever Mac it is on. */
  live: {
    engine: 'single' | 'remote' | 'distributed'
    modelId: string | null
    samplingDefaults: EngineSamplingDefaults | null
  } | null
  engineBusy: boolean
  saveSettings: SaveSettings
  /** Restarts its engine, after asking when that cuts an answer. The view shows a failure. */
  onRemount: () => void
}
