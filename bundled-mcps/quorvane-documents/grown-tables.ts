import { tokenize } from '@borgar/fx/xlsx'
import type { Element } from '@xmldom/xmldom'
import { numberFrom } from './cell-format.ts'
import { type CellChange, type CellValue, type Changes, isFormula, newFormula, newValue } from './changed-sheet.ts'
import { formulaFiller } from './formula-text.ts'
import { childOf, elementsOf } from './office-package.ts'
import {
  type Area,
  addressOf,
  areaOf,
  attributeIn,
  columnName,
  holds,
  isFilled,
  numberOf,
  overlap,
  type Place,
  ROWS,
  type SheetText,
  type StoredFormula,
  sizeOf,
} from './sheet-text.ts'
import { Growth } from './table-growth.ts'
import { areasRead, type Names, touchedFormulas } from './touched-formulas.ts'
import type { Sheet, WorkbookFile } from './workbook-file.ts'

/**
 * What is written directly under a table of Excel becomes a row of it, as when a person types there, so that sums do not
 * leave it out. Its columns go on with their formulas and their looks. A line that is itself calculated from the table,
 * such as its total, stays outside, since there it would count itself. So does a number that is the sum of its column.
 */
export async function growTables(
  file: WorkbookFile,
  sheets: Sheet[],
  texts: SheetText[],
  changes: Changes<CellChange>[],
): Promise<{ growth: Growth; remarks: string[] }> {
  const names = file.names()
  const found: (NewRows & { sheet: number; table: Element })[] = []
  for (const [sheet, { part }] of sheets.entries()) {
    if (changes[sheet]!.rows.size === 0) continue
    const tables = file.pack
      .relations(part)
      .filter(({ type, target }) => type === 'table' && file.pack.has(target))
      .map(({ target }) => file.pack.xml(target).documentElement!)
    for (const table of tables) {
      const others = tables.filter((other) => other !== table).map((other) => areaOf(other.getAttribute('ref') ?? ''))
      const rows = await newRows(table, others, { sheet, texts, changes, names })
      if (rows) found.push({ ...rows, sheet, table })
    }
  }
  const growth = new Growth(
    found.filter(({ before, bottom }) => bottom > before.bottom),
    names.sheet,
  )
  const remarks: string[] = []
  for (const { sheet, table, ...rows } of found) {
    const title = `table "${table.getAttribute('displayName') ?? ''}"`
    const { name } = sheets[sheet]!
    if (rows.bottom > rows.before.bottom) {
      for (const element of [table, childOf(table, 'autoFilter'), childOf(table, 'sortState')]) {
        const ref = element?.getAttribute('ref')
        if (ref) element!.setAttribute('ref', ref.replace(/\d+$/, String(rows.bottom + 1)))
      }
      const reached = (formula: string, place: Place) => growth.formula(formula, sheet, place)
      const filled = fillColumns(table, texts[sheet]!, changes[sheet]!, rows, reached)
      const calculated = filled.length > 0 ? `, with the formulas of ${filled.join(', ')}` : ''
      remarks.push(`The ${title} now goes on to row ${rows.bottom + 1} of "${name}"${calculated}.`)
    }
    if (rows.apart)
      remarks.push(`From row ${rows.apart.row + 1} of "${name}" on nothing is part of the ${title}, ${rows.apart.why}.`)
  }
  return { growth, remarks }
}

/** What columns calculate in each row. */
type ColumnFormulas = Map<number, (place: Place) => string>

interface World {
  sheet: number
  texts: SheetText[]
  changes: Changes<CellChange>[]
  names: Names
}

interface NewRows {
  /** The rows of data that the table had, and the last one that it has now. */
  before: Area
  hasHead: boolean
  bottom: number
  formulas: ColumnFormulas
  /** The first line under it that is none of its rows. */
  apart?: { row: number; why: string }
}

async function newRows(table: Element, others: Area[], world: World): Promise<NewRows | undefined> {
  const { sheet, names } = world
  const [text, changes] = [world.texts[sheet]!, world.changes[sheet]!]
  const area = areaOf(table.getAttribute('ref') ?? '')
  const hasHead = table.getAttribute('headerRowCount') !== '0'
  const hasTotals = Number(table.getAttribute('totalsRowCount') ?? 0) > 0
  const before = { ...area, top: area.top + (hasHead ? 1 : 0), bottom: area.bottom - (hasTotals ? 1 : 0) }

  const isAmong = (areas: Area[], row: number) =>
    areas.some((other) => overlap(other, { ...area, top: row, bottom: row }))
  const isInside = ({ column }: { column: number }) => column >= area.left && column <= area.right
  const end = text.findRow(before.bottom)
  /** Whether something stays there that was not written now. */
  const isKept = (row: number) => {
    const present = text.findRow(row, end)
    const cells = present.number === row ? text.cellsIn(present).filter(isInside) : []
    return cells.some((cell) => isFilled(cell) && !changes.at({ row, column: cell.column }))
  }
  const givenIn = (row: number) =>
    Array.from(changes.rows.get(row)?.keys() ?? [], (column) => ({ row, column }))
      .filter(isInside)
      .filter((place) => (newValue(changes.at(place)) ?? '') !== '')
  const next = before.bottom + 1
  let start = next
  // A few lines, such as totals, may stand between.
  if (!changes.rows.has(next)) while (start < next + 10 && isKept(start) && !isAmong(others, start)) start++
  if (givenIn(start).length === 0 || (start > next && isAmong(others, start))) return

  const { last, formulas } = formulasAt(text, changes, before)
  const endless = new Growth([{ sheet, before, hasHead, bottom: ROWS - 1 }], names.sheet)
  /** Whether somebody wrote what the column calculates, be it as it stands after the table has grown. */
  const continues = (place: Place): boolean => {
    const [own, written] = [last.get(place.column)?.(place), newFormula(changes.at(place))].map(
      // `$` only counts when a formula is filled into other cells.
      (formula) => formula && endless.formula(formula, sheet, place).replace(/[$\s]/g, '').toUpperCase(),
    )
    return own !== undefined && own === written
  }
  const ownFormula = (place: Place) => (continues(place) ? undefined : newFormula(changes.at(place)))
  const readsTable = readerOf(before, ownFormula, world)
  const sumIn = sumFinder(text, changes, before)
  const taken = [...others, ...text.merged()]
  const rows: NewRows = { before, hasHead, bottom: before.bottom, formulas }
  let why: string | undefined
  for (let row = start; ; row++) {
    const given = givenIn(row)
    if (given.length === 0) break
    const sum = sumIn(given)
    let result = sum
    for (const place of given) if (!result && (await readsTable(place))) result = place
    // New totals.
    if (hasTotals && row === area.bottom && result) continue
    if (hasTotals || start > next || isAmong(taken, row) || isKept(row))
      why ??= `since another table, totals, merged or filled cells stand in row ${(start > next ? next : row) + 1}. Insert rows above that in a spreadsheet program`
    else if (result)
      why ??= `since ${addressOf(result)} is ${sum ? 'its sum' : 'calculated from it'}. Its rows go above that`
    // Words alone are a note, unless rows follow: the columns would calculate something from nothing there.
    const words = given.length === 1 && area.right > area.left ? newValue(changes.at(given[0]!)) : ''
    if (!isFormula(words) && /\p{L}{2}/u.test(String(words))) continue
    if (why) return { ...rows, apart: { row, why } }
    for (const place of given.filter(continues)) {
      formulas.set(place.column, last.get(place.column)!)
      changes.set(place, { value: null })
    }
    rows.bottom = row
  }
  return rows
}

/**
 * Tells of one line after the other where it holds the sum of a column, if all its numbers are such sums, and counts it
 * for the next ones. Two numbers are too few: after 1 and 2 comes 3.
 */
function sumFinder(sheet: SheetText, changes: Changes<CellChange>, table: Area): (line: Place[]) => Place | undefined {
  const sums: number[] = []
  const counts: number[] = []
  const add = (column: number, number: number) => {
    sums[column] = (sums[column] ?? 0) + number
    if (number) counts[column] = (counts[column] ?? 0) + 1
  }
  const numberAt = (place: Place) => numberIn(newValue(changes.at(place)))
  for (let row = sheet.findRow(table.top); row.number <= table.bottom; row = sheet.rowAfter(row))
    for (const cell of sheet.cellsIn(row)) {
      const isUnknown = isFilled(cell) && !attributeIn(cell.tag, 't')
      if (!changes.at({ row: row.number, column: cell.column }))
        add(cell.column, numberOf(cell) ?? (isUnknown ? Number.NaN : 0))
    }
  for (const place of changes.places()) if (holds(table, place)) add(place.column, numberAt(place))
  return (line) => {
    const numbers = line.filter((place) => numberAt(place) !== 0)
    const isSum = (place: Place) => counts[place.column]! > 2 && Math.abs(sums[place.column]! - numberAt(place)) < 1e-6
    const sum = numbers.every(isSum) ? numbers[0] : undefined
    for (const place of line) add(place.column, numberAt(place))
    return sum
  }
}

/** Nobody knows yet what a formula gives. */
function numberIn(value: CellValue): number {
  if (isFormula(value)) return Number.NaN
  if (typeof value !== 'string') return typeof value === 'number' ? value : 0
  const found = numberFrom(value, { kind: 'plain' }, false, { kind: 'plain' })
  return found && ['plain', 'money'].includes(found.format.kind) ? found.number : 0
}

/** Tells of what is written under a table whether it reads that, directly or through others. */
function readerOf(
  table: Area,
  ownFormula: (place: Place) => string | undefined,
  { sheet, texts, changes, names }: World,
): (place: Place) => Promise<boolean> {
  function* formulasOf(text: SheetText, number: number): Generator<StoredFormula> {
    for (const formula of text.formulas()) {
      const isOfTable = number === sheet && holds(table, formula)
      if (!isOfTable && !changes[number]!.at(formula)) yield { ...formula, cellTag: '' }
    }
    for (const place of changes[number]!.places()) {
      const text = number === sheet ? ownFormula(place) : newFormula(changes[number]!.at(place))
      if (text) yield { ...place, cellTag: '', tag: '', text }
    }
  }
  let readers: Set<string> | undefined
  return async (place) => {
    const formula = ownFormula(place)
    if (!formula) return false
    const areas = areasRead(formula, sheet, place.row, names)
    const isIn = (area: Area & { sheet: number }, top: number) =>
      area.sheet === sheet && overlap(area, { ...table, top, bottom: Math.max(top, place.row - 1) })
    if (!areas || areas.some((area) => isIn(area, table.top))) return true
    // What stands beside it is looked at for itself.
    if (areas.every((area) => sizeOf(area) === 1 && isIn(area, place.row))) return false
    readers ??= new Set(
      (await touchedFormulas(texts.map(formulasOf), { written: [], open: { [sheet]: table } }, names))
        .filter((reader) => reader.sheet === sheet)
        .map(({ area }) => addressOf({ row: area.top, column: area.left })),
    )
    return readers.has(addressOf(place))
  }
}

/** The formulas of a table's last row, ready to be filled into others, and those of them that the row above has too. */
function formulasAt(
  sheet: SheetText,
  changes: Changes<CellChange>,
  { top, left, right, bottom }: Area,
): { last: ColumnFormulas; formulas: ColumnFormulas } {
  const found = new Map<string, string>()
  for (const { row, column, tag, text, from } of sheet.formulas()) {
    if (row > bottom) break
    const isNear = row >= bottom - 1 && column >= left && column <= right && attributeIn(tag, 't') !== 'array'
    const own = isNear ? text || (from && formulaFiller(from.text, from)({ row, column })) : undefined
    if (own) found.set(addressOf({ row, column }), own)
  }
  const fillers = { last: new Map(), formulas: new Map() }
  for (let column = left; column <= right; column++) {
    const [above, last] = [bottom - 1, bottom].map((row) => {
      const change = changes.at({ row, column })
      return change ? newFormula(change) : found.get(addressOf({ row, column }))
    })
    const filler = last && formulaFiller(last, { row: bottom, column })
    if (!filler) continue
    fillers.last.set(column, filler)
    if (bottom === top || filler({ row: bottom - 1, column }) === above) fillers.formulas.set(column, filler)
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
