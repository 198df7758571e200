/** Returns null if the text is blank or isn't a number. */
export function parseTypedNumber(text: string): number | null {
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : null
}

export interface Stepping {
  step: number
  integer: boolean
  min?: number
}

export function stepNumberText(text: string, { step, integer, min = -Infinity }: Stepping, direction: 1 | -1): string {
  const next = Math.max(min, (parseTypedNumber(text) ?? 0) + direction * step)
  return String(integer ? Math.round(next) : Number(next.toFixed(4)))
}
