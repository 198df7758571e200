import { parseA1Ref, parseStructRef, tokenize } from '@borgar/fx/xlsx'
import type { Element } from '@xmldom/xmldom'
import { numberFrom } from './cell-format.ts'
import { type CellChange, type CellValue, type Changes, isFormula, newValue } from './changed-sheet.ts'
import { formulaFiller } from './formula-text.ts'
import { childOf, elementsOf } from './office-package.ts'
import {
  type Area,
  addressOf,
  areaOf,
  attributeIn,
  type Cell,
  columnName,
  holds,
  isFilled,
  numberOf,
  overlap,
  type Place,
  type SheetText,
} from './sheet-text.ts'
import { type GrownTable, Growth } from './table-growth.ts'
import type { Sheet, WorkbookFile } from './workbook-file.ts'

/**
 * What is written directly under a table of Excel becomes a row of it, as when a person types there, so that sums do not
 * leave it out. Its columns go on with their formulas and their looks.
 */
export function growTables(
  file: WorkbookFile,
  sheets: Sheet[],
  texts: SheetText[],
  changes: Changes<CellChange>[],
): { growth: Growth; remarks: string[] } {
  const grown: (GrownTable & { table: Element; rows: NewRows })[] = []
  const remarks: string[] = []
  for (const [sheet, { name, part }] of sheets.entries()) {
    if (changes[sheet]!.rows.size === 0) continue
    const tables = file.pack
      .relations(part)
      .filter(({ type, target }) => type === 'table' && file.pack.has(target))
      .map(({ target }) => file.pack.xml(target).documentElement!)
    for (const table of tables) {
      const others = tables.filter((other) => other !== table).map((other) => areaOf(other.getAttribute('ref') ?? ''))
      const rows = newRows(table, texts[sheet]!, changes[sheet]!, others)
      const { before, hasHead, bottom, apart } = rows
      if (apart)
        remarks.push(`Row ${apart.row + 1} of "${name}" is not part of the table ${titleOf(table)} ${apart.why}.`)
      if (bottom === before.bottom) continue
      grown.push({ sheet, before, hasHead, bottom, table, rows })
      for (const element of [table, childOf(table, 'autoFilter'), childOf(table, 'sortState')]) {
        const ref = element?.getAttribute('ref')
        if (ref) element!.setAttribute('ref', ref.replace(/\d+$/, String(bottom + 1)))
      }
    }
  }
  const growth = new Growth(grown, file.names().sheet)
  for (const { sheet, bottom, table, rows } of grown) {
    const reached = (formula: string, place: Place) => growth.formula(formula, sheet, place)
    const filled = fillColumns(table, texts[sheet]!, changes[sheet]!, rows, reached)
    const calculated = filled.length > 0 ? `, with the formulas of ${filled.join(', ')}` : ''
    remarks.push(
      `The table ${titleOf(table)} now goes on to row ${bottom + 1} of "${sheets[sheet]!.name}"${calculated}.`,
    )
  }
  return { growth, remarks }
}

const titleOf = (table: Element) => `"${table.getAttribute('displayName') ?? ''}"`

interface NewRows {
  before: Area
  hasHead: boolean
  bottom: number
  /** What the columns calculate in each row. */
  formulas: Map<number, (place: Place) => string>
  /** A row right under the table that looks like one of its own, and is none. */
  apart?: { row: number; why: string }
}

function newRows(table: Element, sheet: SheetText, changes: Changes<CellChange>, others: Area[]): NewRows {
  const area = areaOf(table.getAttribute('ref') ?? '')
  const hasHead = table.getAttribute('headerRowCount') !== '0'
  const hasTotals = Number(table.getAttribute('totalsRowCount') ?? 0) > 0
  const last = hasTotals ? area.bottom - 1 : area.bottom
  const before = { ...area, top: area.top + (hasHead ? 1 : 0), bottom: last }
  const rows: NewRows = { before, hasHead, bottom: last, formulas: new Map() }
  /** Somebody may write a row over the totals, or behind them. */
  const start = hasTotals && !changes.rows.has(area.bottom) ? area.bottom + 1 : last + 1
  if (!changes.rows.has(start)) return rows
  const taken = [...others, ...sheet.merged()]
  const sums = columnSums(sheet, changes, before)
  rows.formulas = formulasAt(sheet, changes, before)
  let row = sheet.findRow(last)
  for (let next = start; changes.rows.has(next); next++) {
    const isOnTotals = hasTotals && next === area.bottom
    const given = [...changes.rows.get(next)!]
      .filter(([column, change]) => column >= area.left && column <= area.right && (newValue(change) ?? '') !== '')
      .map(([column, change]) => ({ column, value: newValue(change)! }))
    if (given.length === 0) break
    row = sheet.findRow(next, row)
    const present = row.number === next ? sheet.cellsIn(row) : []
    const readers = given.flatMap(({ column, value }) => {
      const place = { row: next, column }
      const isContinued = isFormula(value) && rows.formulas.get(column)?.(place) === value.slice(1)
      return isFormula(value) && !isContinued ? [readsTable(value, table, { ...area, bottom: next - 1 })] : []
    })
    const [first] = given
    const isNote =
      given.length === 1 &&
      typeof first!.value === 'string' &&
      !isFormula(first!.value) &&
      /\p{L}{2}/u.test(first!.value) &&
      (area.right > area.left || sums().has(area.left))
    if (isOnTotals && (isNote || readers.includes('many') || isTotal(given, sums()))) continue
    if (isNote || readers.includes('many')) break
    const isKept = (cell: Cell) =>
      cell.column >= area.left &&
      cell.column <= area.right &&
      !changes.at({ row: next, column: cell.column }) &&
      isFilled(cell)
    const isTaken = taken.some((other) => overlap(other, { ...area, top: next, bottom: next }))
    const why = hasTotals
      ? isOnTotals
        ? 'but the place of its totals, which do not count it'
        : 'above it, which ends with its totals'
      : present.some(isKept)
        ? 'above it, since other cells of that row were filled before. Write them all at once to make it one'
        : isTotal(given, sums())
          ? 'above it, since it holds the sum of that'
          : isTaken || readers.includes('one')
            ? 'above it'
            : undefined
    if (why) {
      rows.apart = { row: next, why }
      break
    }
    rows.bottom = next
    for (const { column, value } of given) addTo(sums(), column, value)
  }
  return rows
}

/** How much of a table a formula reads, apart from the row in which it stands. */
function readsTable(formula: string, table: Element, area: Area): 'many' | 'one' | undefined {
  const names = ['name', 'displayName'].map((name) => table.getAttribute(name)?.toLowerCase())
  const found = tokenize(formula, { withLocation: false }).map(({ type, value }) => {
    if (type === 'range_named') return names.includes(value.toLowerCase()) ? 'many' : undefined
    if (type === 'structured') {
      const column = parseStructRef(value)
      return names.includes(column?.table?.toLowerCase()) && !column?.sections?.includes('this row')
        ? 'many'
        : undefined
    }
    const found = type === 'range' || type === 'range_beam' ? parseA1Ref(value) : undefined
    if (!found || !('range' in found) || !found.range || found.sheetName) return undefined
    const { top, left, bottom, right } = found.range
    const read = { top: top ?? 0, left: left ?? 0, bottom: bottom ?? area.bottom, right: right ?? area.right }
    if (!overlap(read, area)) return undefined
    return value.includes(':') ? 'many' : 'one'
  })
  return found.includes('many') ? 'many' : found.find(Boolean)
}

type ColumnSums = Map<number, { sum: number; count: number }>

function addTo(sums: ColumnSums, column: number, value: CellValue): void {
  const number = numberIn(value)
  const { sum, count } = sums.get(column) ?? { sum: 0, count: 0 }
  if (number !== undefined) sums.set(column, { sum: sum + number, count: count + 1 })
}

/** What the numbers of each column make together, worked out when somebody asks. */
function columnSums(sheet: SheetText, changes: Changes<CellChange>, area: Area): () => ColumnSums {
  let sums: ColumnSums | undefined
  return () => {
    if (sums) return sums
    sums = new Map()
    for (let row = sheet.findRow(area.top); row.number <= area.bottom; row = sheet.rowAfter(row))
      for (const cell of sheet.cellsIn(row)) {
        const place = { row: row.number, column: cell.column }
        if (holds(area, place) && !changes.at(place)) addTo(sums, cell.column, numberOf(cell) ?? null)
      }
    for (const place of changes.places()) if (holds(area, place)) addTo(sums, place.column, newValue(changes.at(place)))
    return sums
  }
}

function numberIn(value: CellValue): number | undefined {
  if (typeof value !== 'string') return typeof value === 'number' ? value : undefined
  const found = numberFrom(value, { kind: 'plain' }, false, { kind: 'plain' })
  return found && ['plain', 'money'].includes(found.format.kind) ? found.number : undefined
}

/** A sum that somebody worked out by hand would count twice as a row. Of two numbers, the next may be the sum by chance. */
function isTotal(given: { column: number; value: CellValue }[], sums: ColumnSums): boolean {
  const numbers = given.flatMap(({ column, value }) => {
    const number = numberIn(value)
    return number ? [{ number, ...(sums.get(column) ?? { sum: 0, count: 0 }) }] : []
  })
  return numbers.length > 0 && numbers.every(({ number, sum, count }) => count > 2 && Math.abs(sum - number) < 0.005)
}

/** The formulas of a table's last row, ready to be filled into others. Those that the row above has otherwise are not. */
function formulasAt(
  sheet: SheetText,
  changes: Changes<CellChange>,
  { top, left, right, bottom }: Area,
): Map<number, (place: Place) => string> {
  const found = new Map<string, string>()
  const shared = new Map<string, (place: Place) => string>()
  for (const { row, column, tag, text } of sheet.formulas()) {
    if (row > bottom) break
    const group = attributeIn(tag, 'si')
    if (group && text) shared.set(group, formulaFiller(text, { row, column }))
    const isNear = row >= bottom - 1 && column >= left && column <= right && attributeIn(tag, 't') !== 'array'
    const own = isNear ? text || (group && shared.get(group)?.({ row, column })) : undefined
    if (own) found.set(addressOf({ row, column }), own)
  }
  const fillers = new Map<number, (place: Place) => string>()
  for (let column = left; column <= right; column++) {
    const [above, last] = [bottom - 1, bottom].map((row) => {
      const value = newValue(changes.at({ row, column }))
      if (changes.at({ row, column })) return isFormula(value) ? value.slice(1) : undefined
      return found.get(addressOf({ row, column }))
    })
    const filler = last && formulaFiller(last, { row: bottom, column })
    if (filler && (bottom === top || filler({ row: bottom - 1, column }) === above)) fillers.set(column, filler)
  }
  return fillers
}

/** Gives the heads of the columns whose formulas were filled into the new rows. */
function fillColumns(
  table: Element,
  sheet: SheetText,
  changes: Changes<CellChange>,
  { before, bottom, formulas }: NewRows,
  reached: (formula: string, place: Place) => string,
): string[] {
  const heads = elementsOf(childOf(table, 'tableColumns') ?? table)
  const last = sheet.findRow(before.bottom)
  const cells = last.number === before.bottom ? sheet.cellsIn(last) : []
  const styles = new Map(cells.map(({ column, tag }) => [column, attributeIn(tag, 's')]))
  const filled: string[] = []
  for (let column = before.left; column <= before.right; column++) {
    const head = heads[column - before.left]
    // Where the last row has a value of its own, the column may still say what it calculates.
    const named = childOf(head, 'calculatedColumnFormula')?.textContent ?? ''
    const isForAll = named && !tokenize(named).some(({ type }) => type.startsWith('range'))
    const formula = formulas.get(column) ?? (isForAll ? () => named : undefined)
    let isFilled = false
    for (let row = before.bottom + 1; row <= bottom; row++) {
      const place = { row, column }
      const change = changes.at(place)
      const isEmpty = (newValue(change) ?? '') === ''
      if (isEmpty && formula)
        changes.set(place, { value: `=${reached(formula(place), place)}`, style: styles.get(column) })
      else if (change && 'value' in change) changes.set(place, { ...change, style: styles.get(column) })
      isFilled ||= isEmpty && formula !== undefined
    }
    if (isFilled) filled.push(`"${head?.getAttribute('name') ?? columnName(column)}"`)
  }
  return filled
}
