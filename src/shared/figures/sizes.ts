import { BYTES_PER_GIB as GIB, BYTES_PER_MIB as MIB } from './memory.ts'

/** How large a file or a transfer is: 12 KB, 340 MB, 1.25 GB. */
export function formatBytes(bytes: number): string {
  if (!(bytes > 0)) return '0 B'
  if (bytes < MIB) return `${(bytes / 1024).toFixed(0)} KB`
  return bytes < GIB ? `${(bytes / MIB).toFixed(0)} MB` : `${(bytes / GIB).toFixed(2)} GB`
}

/** How large a model is, which need not be known: 50 MB, 4.5 GB, 12 GB. */
export function formatModelSize(bytes: number): string {
  if (!(bytes > 0)) return 'unknown size'
  const size = bytes / GIB
  if (size < 0.1) return `${(bytes / MIB).toFixed(0)} MB`
  return `${size.toFixed(size < 10 ? 1 : 0)} GB`
}

/** How large a model is that can be downloaded: 350MB, 4.7GB. */
export const formatLocalModelSize = (bytes: number) =>
  bytes < GIB ? `${Math.round(bytes / MIB)}MB` : `${(bytes / GIB).toFixed(1)}GB`

/** How much of it has arrived: 999B, 3KB, 350MB. */
export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${Math.round(bytes)}B`
  return bytes < MIB ? `${Math.round(bytes / 1024)}KB` : formatLocalModelSize(bytes)
}
