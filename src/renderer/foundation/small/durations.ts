/** 1h 5m, 3m 20s, 45s: parts that are zero are left out. */
export function formatDurationShort(seconds: number): string {
  const whole = Math.max(0, Math.trunc(seconds))
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  if (hours) return minutes ? `${hours}h ${minutes}m` : `${hours}h`
  if (minutes) return rest ? `${minutes}m ${rest}s` : `${minutes}m`
  return `${rest}s`
}

/** Time that runs while one looks at it: 45s, 1m 5s, 1h 0m. */
export function formatElapsed(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  if (whole < 60) return `${whole}s`
  const minutes = Math.floor(whole / 60)
  return minutes < 60 ? `${minutes}m ${whole % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** How long ago a moment was: 45s, 12m, 2h 05m. */
export function formatAge(isoTime: string, nowMs: number): string {
  const seconds = Math.max(0, Math.floor((nowMs - Date.parse(isoTime)) / 1000) || 0)
  if (seconds < 60) return `${seconds}s`
  const minutes = Math.floor(seconds / 60)
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** For texts about time limits, such as 2 s. */
export const formatSecondsShort = (ms: number) => `${Math.round(ms / 1000)} s`
