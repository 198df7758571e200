import type { IntlShape } from 'react-intl'

/** 12k, 1.5k, 999. */
export function formatCompactCount(count: number): string {
  if (count >= 10_000) return `${Math.round(count / 1000)}k`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

/** 12.3K, as the person's language writes it. */
export const formatCompactTokens = ({ formatNumber }: IntlShape, tokens: number): string =>
  formatNumber(tokens, { notation: 'compact', maximumFractionDigits: 1 })

/** Tokens a second: one decimal below 100, none from there on. */
export function formatTokenRate(value: number, locale: string): string {
  const decimals = value < 100 ? 1 : 0
  return new Intl.NumberFormat(locale, { minimumFractionDigits: decimals, maximumFractionDigits: decimals }).format(
    value,
  )
}

/** 999, 1.0K, 1.5M: for counts of downloads and the like. */
export function formatCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count)
}

const MIB = 1024 ** 2
const GIB = 1024 ** 3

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
