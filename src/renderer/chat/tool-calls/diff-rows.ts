import type { DiffHunk, DiffLine } from './file-changes.ts'

export type DiffRow = { kind: 'hunk'; line: number } | DiffLine

export const ROW_HEIGHT = 18

/** As many rows as fill half of the window. */
export const rowBudget = (windowHeight: number) => Math.max(1, Math.floor((windowHeight * 0.5) / ROW_HEIGHT))

/** Each hunk as a row that says where it begins, and a row for each of its lines. */
export const diffRows = (hunks: readonly DiffHunk[]): DiffRow[] =>
  hunks.flatMap(({ oldStart, newStart, lines }) => [{ kind: 'hunk' as const, line: newStart || oldStart }, ...lines])

const numbersOf = (row: DiffRow) => ({ oldNo: 0, newNo: 0, ...row })

/** How many characters the largest line number takes. */
export const numberWidth = (rows: readonly DiffRow[]) =>
  String(rows.reduce((most, row) => Math.max(most, numbersOf(row).oldNo, numbersOf(row).newNo), 0)).length
