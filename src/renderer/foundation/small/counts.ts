/** 12k, 1.5k, 999. */
export function formatCompactCount(count: number): string {
  if (count >= 10_000) return `${Math.round(count / 1000)}k`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}k` : String(count)
}

/** Tokens a second: one decimal below 100, none from there on. */
export function formatTokenRate(value: number, locale: string): string {
  const decimals = value < 100 ? 1 : 0
  return new Intl.NumberFormat(locale, { minimumFractionDigits: decimals, maximumFractionDigits: decimals }).format(
    value,
  )
}
