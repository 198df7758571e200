/** For example "42s" or "3m 05s". Empty if the time can't be parsed. */
export function formatElapsedSince(isoTime: string | undefined, now: number) {
  const start = Date.parse(isoTime ?? '')
  if (Number.isNaN(start)) return ''
  const seconds = Math.max(0, Math.round((now - start) / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, '0')}s`
}
