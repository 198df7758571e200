/** What a search looks for, whatever its case. The "İ" and the "ı" of Turkish are an "i" to it, too. */
export function searchPattern(wanted: string, isCaseSensitive = false): RegExp {
  const literal = wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  return isCaseSensitive ? new RegExp(literal, 'gu') : new RegExp(literal.replace(/[iıİ]/gi, '[iıİ]'), 'giu')
}

/** Whether a search finds `wanted` in one of the texts. */
export function anyHolds(texts: readonly (string | null | undefined)[], wanted: string): boolean {
  const pattern = searchPattern(wanted)
  return texts.some((text) => (text ?? '').search(pattern) >= 0)
}
