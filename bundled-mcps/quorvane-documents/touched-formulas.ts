import { setImmediate } from 'node:timers/promises'
import { parseA1Ref, parseStructRef, type RangeA1, tokenize } from '@borgar/fx/xlsx'
import { shownFormula } from './formula-text.ts'
import {
  type Area,
  areaAt,
  areaOf,
  attributeIn,
  COLUMNS,
  overlap,
  type Place,
  placesIn,
  ROWS,
  type StoredFormula,
  sizeOf,
} from './sheet-text.ts'

/** What the names in formulas stand for. Sheets have numbers, counted from 0. */
export interface Names {
  sheet(name: string): number | undefined
  /** The formula of a name that a person gave, as seen from a sheet. */
  formula(name: string, sheet: number): string | undefined
  table(name: string): { sheet: number; area: Area } | undefined
}

/** An area that a formula reads. What is not fixed moves with the formula when that is filled into other cells. */
interface Read {
  sheet: number
  range: RangeA1
}

/** Their results do not depend on what they are given alone, as if they read a clock too. */
const UNSTEADY = new Set('CELL INFO NOW RAND RANDARRAY RANDBETWEEN SHEETS TODAY'.split(' '))
/** It stands beside all sheets. */
export const CLOCK = { sheet: -1, row: 0, column: 0 }
/** These may read any cell. */
const SEEKING = new Set(['GETPIVOTDATA', 'INDIRECT', 'OFFSET'])
/** These read as many cells from their last area as the first one has, whatever it says. */
const STRETCHING = new Set(['AVERAGEIF', 'SUMIF'])

const fixed = ({ top, left, bottom, right }: Area): RangeA1 => ({
  top,
  left,
  bottom,
  right,
  $top: true,
  $left: true,
  $bottom: true,
  $right: true,
})

/** Nothing when that is not certain, so that it may be anything. */
function readsOf(text: string, sheet: number, row: number, names: Names, depth = 0): Read[] | undefined {
  if (!text) return
  const reads: Read[] = []
  let stretches = false
  for (const { type, value } of tokenize(text, { withLocation: false })) {
    if (type === 'func') {
      const name = shownFormula(value).toUpperCase()
      if (SEEKING.has(name)) return
      if (UNSTEADY.has(name)) reads.push({ sheet: CLOCK.sheet, range: fixed(areaAt(CLOCK)) })
      stretches ||= STRETCHING.has(name)
    }
    if (type === 'unknown' || (type === 'operator' && value === ':')) return
    if (type === 'structured') {
      const { table = '', sections = [] } = parseStructRef(value) ?? {}
      const found = names.table(table)
      if (!found) return
      const range = fixed(found.area)
      const isOneRow = sections.includes('this row')
      reads.push({
        sheet: found.sheet,
        range: isOneRow ? { ...range, top: row, bottom: row, $top: false, $bottom: false } : range,
      })
    } else if (type === 'range' || type === 'range_beam') {
      const found = parseA1Ref(value)
      if (!found || !('range' in found) || !found.range) return
      // Another file.
      if (found.workbookName) continue
      const place = found.sheetName ? names.sheet(found.sheetName) : sheet
      if (place === undefined) return
      reads.push({ sheet: place, range: found.range })
    } else if (type === 'range_named' || type === 'func') {
      const { sheetName = '', ...ref } = parseA1Ref(value) ?? {}
      const owner = sheetName ? names.sheet(sheetName) : sheet
      const name = 'name' in ref ? ref.name : value
      const formula = owner === undefined ? undefined : names.formula(name, owner)
      const table = formula === undefined && type === 'range_named' ? names.table(name) : undefined
      if (table) reads.push({ sheet: table.sheet, range: fixed(table.area) })
      else if (formula !== undefined) {
        const found = depth < 20 ? readsOf(formula, owner!, row, names, depth + 1) : undefined
        // Whatever is not fixed in a name counts from the cell that uses it.
        if (!found?.every(({ range }) => isFixed(range))) return
        reads.push(...found)
      } else if (type === 'range_named' && !/^_xlpm\./i.test(value)) return
    }
  }
  return stretches ? stretched(reads) : reads
}

const isFixed = ({ top, left, bottom, right, $top, $left, $bottom, $right }: RangeA1) =>
  ($top || top == null) && ($left || left == null) && ($bottom || bottom == null) && ($right || right == null)

function stretched(reads: Read[]): Read[] {
  const rows = Math.max(...reads.map(({ range }) => (range.bottom ?? ROWS) - (range.top ?? 0)))
  const columns = Math.max(...reads.map(({ range }) => (range.right ?? COLUMNS) - (range.left ?? 0)))
  return reads.map(({ sheet, range }) => ({
    sheet,
    range: { ...range, bottom: (range.top ?? 0) + rows, right: (range.left ?? 0) + columns },
  }))
}

function areaFrom(range: RangeA1, rows: number, columns: number): Area {
  const top = range.top == null ? 0 : range.top + (range.$top ? 0 : rows)
  const left = range.left == null ? 0 : range.left + (range.$left ? 0 : columns)
  const bottom = range.bottom == null ? ROWS - 1 : range.bottom + (range.$bottom ? 0 : rows)
  const right = range.right == null ? COLUMNS - 1 : range.right + (range.$right ? 0 : columns)
  return {
    top: Math.max(0, Math.min(top, bottom)),
    left: Math.max(0, Math.min(left, right)),
    bottom: Math.min(ROWS - 1, Math.max(top, bottom)),
    right: Math.min(COLUMNS - 1, Math.max(left, right)),
  }
}

/** What the formula of one cell reads itself. Nothing when that may be anything. */
export const areasRead = (text: string, sheet: number, row: number, names: Names) =>
  readsOf(text, sheet, row, names)?.map(({ sheet, range }) => ({ sheet, ...areaFrom(range, 0, 0) }))

/** The few nodes of a tree over 0 to `size` that together make up a range. Those above a place hold it. */
function nodesOf(first: number, last: number, size: number): number[] {
  const nodes: number[] = []
  for (let a = first + size, b = last + size + 1; a < b; a >>= 1, b >>= 1) {
    if (a & 1) nodes.push(a++)
    if (b & 1) nodes.push(--b)
  }
  return nodes
}

/** Finds what was kept for the areas that hold a cell, without a look at all the others. */
export class AreaIndex {
  #columns = new Map<number, { levels: number; heads: Map<number, number> }>()
  /** Lists: each link has its item and the link after it. */
  #items: number[] = []
  #next: number[] = []

  add({ top, left, bottom, right }: Area, item: number): void {
    for (const column of nodesOf(left, right, COLUMNS)) {
      const rows = this.#columns.get(column) ?? { levels: 0, heads: new Map() }
      this.#columns.set(column, rows)
      for (const row of nodesOf(top, bottom, ROWS)) {
        rows.levels |= 1 << (31 - Math.clz32(row))
        this.#next.push(rows.heads.get(row) ?? -1)
        rows.heads.set(row, this.#items.push(item) - 1)
      }
    }
  }

  *#listsOf({ row, column }: Place): Generator<{ head: number; remove: () => void }> {
    for (let c = column + COLUMNS; c > 0; c >>= 1) {
      const rows = this.#columns.get(c)
      if (!rows) continue
      for (let r = row + ROWS; r > 0; r >>= 1) {
        const head = (rows.levels >> (31 - Math.clz32(r))) & 1 ? rows.heads.get(r) : undefined
        if (head !== undefined) yield { head, remove: () => rows.heads.delete(r) }
      }
    }
  }

  has = (place: Place): boolean => !this.#listsOf(place).next().done

  /** Each is given once only. */
  take(place: Place): number[] {
    const found: number[] = []
    for (const { head, remove } of this.#listsOf(place)) {
      for (let link = head; link >= 0; link = this.#next[link]!) found.push(this.#items[link]!)
      remove()
    }
    return found
  }
}

export interface TouchedFormula {
  sheet: number
  /** The cells that it fills: mostly one. */
  area: Area
}

/** More would fill the memory. */
const MOST_FORMULAS = 4_000_000
const LARGEST_RESULT = 2 ** 20
export const TOO_LONG_TO_CHANGE = 'This workbook is too long to be changed here.'

/**
 * The formulas whose results can differ after a change, through however many others. Where that is not certain, they
 * count among them. By sheet, one area can be open: any of its cells may have changed.
 */
export async function touchedFormulas(
  sheets: Iterable<StoredFormula>[],
  { written, open }: { written: Iterable<Place & { sheet: number }>; open: Record<number, Area | undefined> },
  names: Names,
): Promise<TouchedFormula[]> {
  const formulas: (TouchedFormula & { canGrow: boolean })[] = []
  // The last one is the clock's.
  const indexes = [...sheets, CLOCK].map(() => new AreaIndex())
  const unsure: number[] = []
  for (const [sheet, stored] of sheets.entries()) {
    const known = new Map<StoredFormula, Read[] | undefined>()
    for (const formula of stored) {
      const { row, column, tag, cellTag, from = formula } = formula
      if (formulas.length === MOST_FORMULAS) throw new Error(TOO_LONG_TO_CHANGE)
      // Other work goes on meanwhile.
      if (formulas.length % 10_000 === 9999) await setImmediate()
      const ref = attributeIn(tag, 't') === 'shared' ? undefined : attributeIn(tag, 'ref')
      const area = ref ? areaOf(ref) : areaAt({ row, column })
      if (sizeOf(area) > LARGEST_RESULT) throw new Error(TOO_LONG_TO_CHANGE)
      const number = formulas.push({ sheet, area, canGrow: attributeIn(cellTag, 'cm') !== undefined }) - 1
      const reads = known.get(from) ?? readsOf(from.text, sheet, from.row, names)
      if (from !== formula) known.set(from, reads)
      if (!reads) unsure.push(number)
      for (const { sheet, range } of reads ?? []) {
        const area = areaFrom(range, row - from.row, column - from.column)
        if (open[sheet] && overlap(open[sheet], area)) unsure.push(number)
        else indexes.at(sheet)!.add(area, number)
      }
    }
  }
  const found = new Set<number>(unsure)
  const follow = (sheet: number, place: Place) => {
    for (const number of indexes.at(sheet)!.take(place)) found.add(number)
  }
  for (const { sheet, ...place } of written) follow(sheet, place)
  // A set gives also what is added while it is gone through.
  for (const number of found) {
    const { sheet, area, canGrow } = formulas[number]!
    // Its result may come to fill other cells than now.
    if (canGrow) return formulas
    for (const place of placesIn(area)) follow(sheet, place)
  }
  return Array.from(found, (number) => formulas[number]!)
}
