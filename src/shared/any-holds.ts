/** Whether a search finds `wanted` in one of the texts, whatever its case. */
export function anyHolds(texts: readonly (string | null | undefined)[], wanted: string): boolean {
  const plain = wanted.toLowerCase()
  return texts.some((text) => (text ?? '').toLowerCase().includes(plain))
}
