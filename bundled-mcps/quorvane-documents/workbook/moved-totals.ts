import { type CellChange, type Changes, newValue } from './changed-sheet.ts'
import {
  attributeIn,
  type Cell,
  isFilled,
  isWritten,
  numberOf,
  type Row,
  type SharedStrings,
  type SheetText,
  writtenText,
} from './sheet-text.ts'

/**
 * Who adds to a list writes over the totals below it, and writes them again further down. Their look moves along, and what
 * stands in their place looks like the row above.
 */
export function moveTotals(sheet: SheetText, changes: Changes<CellChange>, strings: SharedStrings): void {
  let last = -1
  for (const row of changes.rows.keys()) last = Math.max(last, row)
  if (last < 0) return
  let row: Row | undefined = sheet.findRow(last)
  while (row && (row.number > last || !sheet.cellsIn(row).some(isFilled))) row = sheet.rowBefore(row)
  const down = last - (row?.number ?? last)
  if (down === 0) return

  const moved = new Map<number, Cell[]>()
  for (; row; row = sheet.rowBefore(row)) {
    const { number } = row
    const cells = sheet.cellsIn(row)
    const name = cells.find((cell) => isFilled(cell) && isWritten(cell))
    const isAt = (row: number) =>
      name !== undefined && newValue(changes.at({ row, column: name.column })) === writtenText(name, strings)
    if (!isAt(number + down) || isAt(number)) break
    moved.set(number + down, cells)
  }
  const above = row && sheet.cellsIn(row)
  // Heads are no model for a first row.
  if (!row || moved.size === 0 || !above?.some((cell) => numberOf(cell) !== undefined)) return
  for (const [number, cells] of changes.rows)
    for (const [column, change] of number > row.number ? cells : []) {
      // Beside the totals stands something else.
      if (!('value' in change) || !changes.at({ row: last, column })) continue
      const model = (moved.get(number) ?? above).find((cell) => cell.column === column)
      change.look = model ? (attributeIn(model.tag, 's') ?? '0') : ''
    }
}
