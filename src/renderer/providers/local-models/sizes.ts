const KB = 1024
const MB = KB ** 2
const GB = KB ** 3

export const formatLocalModelSize = (bytes: number) =>
  bytes < GB ? `${Math.round(bytes / MB)}MB` : `${(bytes / GB).toFixed(1)}GB`

export function formatByteSize(bytes: number): string {
  if (bytes < KB) return `${Math.round(bytes)}B`
  return bytes < MB ? `${Math.round(bytes / KB)}KB` : formatLocalModelSize(bytes)
}

/** About how long a download still takes; nothing when nobody knows. */
export function formatTimeLeft(seconds: number | null | undefined): string {
  if (!seconds || seconds <= 0) return ''
  return `~${seconds < 60 ? `${Math.round(seconds)}s` : `${Math.round(seconds / 60)}m`} remaining`
}
