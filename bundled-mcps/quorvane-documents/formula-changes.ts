import { type CellChange, Changes, newFormula } from './changed-sheet.ts'
import { formulaFiller, spills } from './formula-text.ts'
import { allOf } from './office-package.ts'
import {
  type Area,
  addressOf,
  areaOf,
  attributeIn,
  COLUMNS,
  holds,
  type Place,
  placesIn,
  ROWS,
  type SheetText,
  type StoredFormula,
  sizeOf,
} from './sheet-text.ts'
import type { Growth } from './table-growth.ts'
import { lostColumn, type RenamedColumn } from './table-heads.ts'
import { CLOCK, type TouchedFormula, touchedFormulas } from './touched-formulas.ts'
import type { WorkbookFile } from './workbook-file.ts'

/**
 * Adds what new values do to the formulas of all sheets. Gives the number of those that wait for their result, and those
 * that read what was a formula.
 */
export async function changeFormulas(
  file: WorkbookFile,
  texts: SheetText[],
  changes: Changes<CellChange>[],
  renamed: RenamedColumn[],
  growth: Growth,
): Promise<{ waiting: number; readers: TouchedFormula[] }> {
  const written = changes.flatMap((cells, sheet) => Array.from(cells.places(), (place) => ({ sheet, ...place })))
  const added = written.flatMap(({ sheet, ...place }) => {
    const change = changes[sheet]!.at(place)
    const text = growth.formula(newFormula(change) ?? '', sheet, place)
    if (text) changes[sheet]!.set(place, { ...change, value: `=${text}` })
    return text ? [{ sheet, place, text }] : []
  })
  const lost: typeof written = []
  const totals = file.tables().filter(({ area, data }) => data.bottom < area.bottom)
  written.push(CLOCK)
  demandNames(file, renamed)
  /** Formulas that get a text of their own. */
  const freed = changes.map(() => new Changes<string>())

  function* watched(sheet: number): Generator<StoredFormula> {
    for (const formula of texts[sheet]!.formulas()) {
      if (attributeIn(formula.tag, 't') !== 'shared')
        for (const place of emptiedBy(formula, changes[sheet]!)) written.push({ sheet, ...place })
      const change = changes[sheet]!.at(formula)
      if (change && !newFormula(change)) {
        const table = totals.find(
          ({ area, ...table }) => table.sheet === sheet && holds({ ...area, top: area.bottom }, formula),
        )
        if (table)
          throw new Error(`Only a formula replaces ${addressOf(formula)}, a total of the table "${table.name}".`)
        lost.push({ sheet, row: formula.row, column: formula.column })
      }
      if (change) continue
      demandColumns(formula.text, addressOf(formula), renamed)
      const { from } = formula
      const isLost = from && (changes[sheet]!.at(from) || growth.formula(from.text, sheet, from) !== from.text)
      const filled = isLost ? formulaFiller(from.text, from)(formula) : formula.text
      const text = growth.formula(filled, sheet, formula)
      if (text !== formula.text) freed[sheet]!.set(formula, text)
      yield text === formula.text ? formula : { ...formula, text, from: undefined }
    }
    // What belongs to a table now may be calculated from it.
    for (const { place, text, ...own } of growth.tables.length > 0 ? added : [])
      if (own.sheet === sheet) yield { ...place, text, tag: '', cellTag: '', isNew: true }
  }

  const { touched, readers } = await touchedFormulas(
    texts.map((_, sheet) => watched(sheet)),
    { written, lost, open: openAreas(added) },
    file.names(),
  )
  const stale = touched.filter(({ isNew }) => !isNew)
  for (const [sheet, formulas] of freed.entries())
    for (const place of formulas.places()) changes[sheet]!.set(place, { formula: formulas.at(place), isStale: false })
  for (const { sheet, area } of stale)
    for (const place of placesIn(area)) changes[sheet]!.set(place, { formula: freed[sheet]!.at(place), isStale: true })
  return { waiting: stale.length + added.length, readers: readers.filter(({ isNew }) => !isNew) }
}

/** By sheet, where new formulas may come to fill cells beside their own. */
function openAreas(added: { sheet: number; place: Place; text: string }[]): (Area | undefined)[] {
  const areas: (Area | undefined)[] = []
  for (const { sheet, place, text } of added) {
    if (!spills(text)) continue
    const { top, left } = areas[sheet] ?? { top: place.row, left: place.column }
    areas[sheet] = {
      top: Math.min(top, place.row),
      left: Math.min(left, place.column),
      bottom: ROWS - 1,
      right: COLUMNS - 1,
    }
  }
  return areas
}

/**
 * One formula can fill several cells, which no program lets anybody change apart from each other. Only where it fills as
 * many as it needs, its first cell stands for all, and the others are empty without it.
 */
function emptiedBy({ tag, cellTag, ...first }: StoredFormula, changes: Changes<CellChange>): Place[] {
  const ref = attributeIn(tag, 'ref') ?? ''
  if (!ref.includes(':') || changes.rows.size === 0) return []
  const area = areaOf(ref)
  const rows = [...changes.rows.keys()].filter((row) => row >= area.top && row <= area.bottom)
  const isInside = (column: number) => column >= area.left && column <= area.right
  const count = rows.reduce((sum, row) => sum + [...changes.rows.get(row)!.keys()].filter(isInside).length, 0)
  if (count === 0 || count === sizeOf(area)) return []
  if (attributeIn(cellTag, 'cm') === undefined || !changes.at(first))
    throw new Error(`One formula fills ${ref}, so these cells can only be changed all together.`)
  const emptied = Array.from(placesIn(area)).filter((place) => !changes.at(place))
  for (const place of emptied) changes.set(place, { value: null })
  return emptied
}

function demandNames({ pack, main }: WorkbookFile, renamed: RenamedColumn[]): void {
  for (const name of allOf(pack.xml(main), 'definedName'))
    demandColumns(name.textContent ?? '', `The name "${name.getAttribute('name')}"`, renamed)
}

function demandColumns(formula: string, user: string, renamed: RenamedColumn[]): void {
  const lost = lostColumn(formula, renamed)
  if (!lost) return
  const column = `the column "${lost.column}" of the table "${lost.table}"`
  throw new Error(`${user} uses ${column} by its name. Rename that in a spreadsheet program.`)
}
