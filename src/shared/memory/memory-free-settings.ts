import { isStoredFalse, isStoredTrue } from '../stored-flag.ts'

export const MEMFREE_ENABLED = 'MARLO_MEMFREE_ENABLED'
export const MEMFREE_SHOW_APPS_MIN_MB = 'MARLO_MEMFREE_SHOW_APPS_MIN_MB'
export const MEMFREE_NEVER_TOUCH = 'MARLO_MEMFREE_NEVER_TOUCH'
export const ALLOW_REMOTE_APP_QUIT = 'MARLO_LINK_ALLOW_REMOTE_APP_QUIT'

export const DEFAULT_SHOW_APPS_MIN_MB = 200

export const parseMemfreeEnabled = (value: unknown) => !isStoredFalse(value)

export const parseRemoteAppQuit = isStoredTrue

export function parseShowAppsMinMb(value: unknown): number {
  const size = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof size === 'number' && Number.isFinite(size) && size >= 0 ? Math.round(size) : DEFAULT_SHOW_APPS_MIN_MB
}
