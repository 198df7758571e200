import type { BrowserWindow } from 'electron'
import type { LiveRun } from '../../shared/channels'
import { handle } from '../channels'
import { readSwarmActivityLog } from './activity-log'
import { runSwarmCloudCommand } from './swarm-cloud'

export function registerSwarmChannels(): void {
  handle('read-swarm-activity-log', (_event, folder, lane, kind) => readSwarmActivityLog(folder, lane, kind))
  handle('swarm-cloud', (_event, family, words) => runSwarmCloudCommand(family, words))
}

/** Swarm runs are not followed yet: no window watches one. */
export const windowHoldsLiveSwarmRun = (_window: BrowserWindow | null): boolean => false
export const liveSwarmRunsOfWindow = (_window: BrowserWindow): LiveRun[] => []
/** The runs that are alive now, without repeats: a benchmark's build, and those that windows watch. */
export const liveSwarmRunIds = (): string[] => []
export const anyLiveSwarmRun = (): boolean => false
