import type { MemoryMachine } from '../../../src/shared/protocol/mlx-engine/memory.ts'
import type { OtherEngine } from '../../../src/shared/protocol/mlx-engine/mount.ts'
import type { ChipInfo, MlxEngineStatus } from '../../../src/shared/protocol/mlx-engine/status.ts'
import type { Permission } from '../../engine/macs/mac.ts'
import { GIB } from '../../engine/macs/this-computer.ts'
import { GB, playedModel } from './catalog.ts'
import { MODELS, STUDIO_ID, THIS_MAC_ID } from './model-ids.ts'

export type LoadPhase = 'makingRoom' | 'starting' | 'loading' | 'warming'
export type Hold =
  LoadPhase | 'reading' | 'writing' | 'leaving' | 'download' | 'lockTest' | 'wiredLimit' | HoldAcrossMacs
type HoldAcrossMacs = 'provisioning' | 'stopping' | 'measuring' | 'copy'

export interface PlayedApp {
  bundleId: string
  label: string
  bytes: number
  /** It does not quit when it is asked to. */
  stays?: boolean
}

/** All that lasts of a played Mac: the parts "mac-self" and "mac-studio" of the world. A test may set any of it. */
export interface MacRecord {
  nodeId: string
  name: string
  hostname: string
  chip: ChipInfo
  cores: number
  bandwidthGbs: number
  online: boolean
  /** What is left out is allowed. This Mac's own are in the configuration. */
  allows: Partial<Record<Permission, boolean>>
  totalBytes: number
  systemBytes: number
  apps: PlayedApp[]
  otherEngines: OtherEngine[]
  diskTotalBytes: number
  /** Taken by all but the models. */
  diskUsedBytes: number
  models: string[]
  /** The bytes so far of the models that are not whole. */
  partial: Record<string, number>
  /** Another Mac's settings. This Mac's are in the configuration. */
  settings?: object
  wiredLimitMb: number
  daemonWiredLimitMb?: number | null

  /** Whatever comes to this phase stays in it, until another or none is named. */
  hold?: Hold | null
  /** Played times are multiplied by it: with 0 nothing takes any. */
  pace: number
  /** Mounts this model at once, and is taken away. */
  serves?: string | null
  /** The engine fails with these words now, and so does every mount while they stand. */
  failure?: string | null
  /** Who holds the engine's port: a leftover of its own, another program, or nobody knows. */
  heldPort?: 'own' | 'other' | 'unknown' | null
  pressure?: 'warn' | 'critical' | null
  /** How `/v1/status` misbehaves. */
  statusFault?: 'hang' | 'error' | 'junk' | 'bare' | null
  downloadFailure?: string | null
  wiredLimitFailure?: string | null
  /** Laid over the answers of `status` and `memoryMachine`. */
  status?: Partial<MlxEngineStatus> | null
  machine?: Partial<MemoryMachine> | null
}

const app = (label: string, gb: number, more?: Partial<PlayedApp>): PlayedApp => ({
  bundleId: `example.practice.${label.toLowerCase().replaceAll(' ', '-')}`,
  label,
  bytes: gb * GB,
  ...more,
})

const anyMac = () => ({ online: true, allows: {}, systemBytes: 6 * GB, otherEngines: [], wiredLimitMb: 0, pace: 1 })

export const thisMacRecord = (): MacRecord => ({
  ...anyMac(),
  nodeId: THIS_MAC_ID,
  name: 'Laptop',
  hostname: 'laptop.local',
  chip: { hwModel: 'Mac16,5', brand: 'M4 Max', gpuCores: 40 },
  cores: 16,
  bandwidthGbs: 546,
  totalBytes: 64 * GIB,
  apps: [app('Browser', 9), app('Photo Editor', 6.5), app('Virtual Machine', 3.5, { stays: true }), app('Mail', 1)],
  diskTotalBytes: 2000 * GB,
  diskUsedBytes: 640 * GB,
  models: [MODELS.small, MODELS.thisMacOnly, MODELS.needsBoth, MODELS.tooLarge],
  partial: { [MODELS.halfDownloaded]: playedModel(MODELS.halfDownloaded).sizeBytes / 2 },
})

export const studioRecord = (): MacRecord => ({
  ...anyMac(),
  nodeId: STUDIO_ID,
  name: 'Studio',
  hostname: 'studio.local',
  chip: { hwModel: 'Mac15,14', brand: 'M3 Ultra', gpuCores: 60 },
  cores: 28,
  bandwidthGbs: 819,
  totalBytes: 96 * GIB,
  apps: [app('Video Editor', 7), app('Browser', 3)],
  diskTotalBytes: 4000 * GB,
  diskUsedBytes: 900 * GB,
  models: [MODELS.small, MODELS.studioOnly, MODELS.needsBoth],
  partial: {},
})
