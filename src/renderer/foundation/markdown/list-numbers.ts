/**
 * The numbers that items of a list have where they are not the next ones: it may count down, leave some out, or hold
 * dates. Who writes 1, or 0, before each of them wants them counted.
 */
export function ownNumbers(items: readonly string[]): (number | undefined)[] {
  const written = items.map((item) => Number.parseInt(item, 10))
  if (written.every((number) => number < 2 && number === written[0])) return []
  return written.map((number, i) => (i > 0 && number !== written[i - 1]! + 1 ? number : undefined))
}
