import type { BrowserWindow } from 'electron'
import type { LiveRun } from '../../shared/channels'

/** Swarm runs are not followed yet: no window watches one. */
export const registerSwarmChannels = (): void => {}
export const windowHoldsLiveSwarmRun = (_window: BrowserWindow | null): boolean => false
export const liveSwarmRunsOfWindow = (_window: BrowserWindow): LiveRun[] => []
export const anyLiveSwarmRun = (): boolean => false
