interface NumberWriter {
  formatNumber: (value: number, options: { notation: 'compact'; maximumFractionDigits: number }) => string
}

/** 12k, 1.5k, 999. */
export function formatCompactCount(count: number): string {
  if (count >= 10_000) return `${Math.round(count / 1000)}k`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

/** 12.3K, as the person's language writes it. */
export const formatCompactTokens = ({ formatNumber }: NumberWriter, tokens: number): string =>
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

/** Tokens a second in any language: a point and no grouping. 45.3, 1234. */
export const formatPlainRate = (value: number) => value.toFixed(value < 100 ? 1 : 0)
