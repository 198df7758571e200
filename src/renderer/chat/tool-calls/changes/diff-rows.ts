import type { DiffHunk, DiffLine } from './file-changes.ts'

export type DiffRow = { kind: 'hunk'; line: number } | DiffLine

export const ROW_HEIGHT = 18

/** As many rows as fill half of the window. */
export const rowBudget = (windowHeight: number) => Math.max(1, Math.floor((windowHeight * 0.5) / ROW_HEIGHT))

/** Each hunk as a row that says where it begins, and a row for each of its lines. */
export const diffRows = (hunks: readonly DiffHunk[]): DiffRow[] =>
  hunks.flatMap(({ oldStart, newStart, lines }) => [{ kind: 'hunk' as const, line: newStart || oldStart }, ...lines])

/** How many digits the largest line number has. */
export function numberDigits(rows: readonly DiffRow[]): number {
  const largest = rows.reduce(
    (most, row) => (row.kind === 'hunk' ? most : Math.max(most, row.oldNo ?? 0, row.newNo ?? 0)),
    0,
  )
  return String(largest).length
}

/** Tabs are four wide, and so many scripts have letters of double width that all beyond the first ones count as such. */
function widthOf(text: string): number {
  if (/^[ -~]*$/.test(text)) return text.length
  let width = 0
  for (const letter of text) width += letter === '\t' ? 4 : letter > '\u10ff' ? 2 : 1
  return width
}

/** How many characters the longest line takes. */
export const longestLine = (rows: readonly DiffRow[]) =>
  rows.reduce((most, row) => (row.kind === 'hunk' ? most : Math.max(most, widthOf(row.text))), 0)
