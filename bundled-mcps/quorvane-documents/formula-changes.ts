import { type CellChange, Changes, isFormula, newValue } from './changed-sheet.ts'
import { formulaFiller, spills } from './formula-text.ts'
import { allOf } from './office-package.ts'
import {
  type Area,
  addressOf,
  areaOf,
  attributeIn,
  COLUMNS,
  type Place,
  placesIn,
  ROWS,
  type SheetText,
  type StoredFormula,
  sizeOf,
} from './sheet-text.ts'
import type { Growth } from './table-growth.ts'
import { lostColumn, type RenamedColumn } from './table-heads.ts'
import { touchedFormulas } from './touched-formulas.ts'
import type { WorkbookFile } from './workbook-file.ts'

/** Adds what new values do to the formulas of all sheets, and gives the number of those that wait for their result. */
export async function changeFormulas(
  file: WorkbookFile,
  texts: SheetText[],
  changes: Changes<CellChange>[],
  renamed: RenamedColumn[],
  growth: Growth,
): Promise<number> {
  const written = changes.flatMap((cells, sheet) => Array.from(cells.places(), (place) => ({ sheet, ...place })))
  const isWritten = (sheet: number, place: Place) => changes[sheet]!.at(place) !== undefined
  const added = written.flatMap(({ sheet, ...place }) => {
    const value = newValue(changes[sheet]!.at(place))
    return isFormula(value) ? [{ sheet, place, value }] : []
  })
  demandNames(file, renamed)
  /** Formulas that get a text of their own. */
  const freed = changes.map(() => new Changes<string>())

  function* watched(sheet: number): Generator<StoredFormula> {
    const fillers = new Map<string, (place: Place) => string>()
    for (const formula of texts[sheet]!.formulas()) {
      const isGone = isWritten(sheet, formula)
      if (!isGone) demandColumns(formula.text, addressOf(formula), renamed)
      const type = attributeIn(formula.tag, 't')
      const group = type === 'shared' ? attributeIn(formula.tag, 'si') : undefined
      // The first cell of a filled-down formula holds it for all others.
      if (group && formula.text && isGone) fillers.set(group, formulaFiller(formula.text, formula))
      const reached = isGone ? formula.text : growth.formula(formula.text, sheet, formula)
      const isReached = reached !== formula.text
      if (group && isReached) fillers.set(group, formulaFiller(formula.text, formula))
      const filler = group && !formula.text && !isGone ? fillers.get(group) : undefined
      const own = filler ? growth.formula(filler(formula), sheet, formula) : isReached ? reached : undefined
      if (own) freed[sheet]!.set(formula, own)
      if (type === 'array' || type === 'dataTable')
        for (const place of emptiedBy(formula, changes[sheet]!)) written.push({ sheet, ...place })
      yield own ? { ...formula, text: own } : formula
    }
  }

  const touched = await touchedFormulas(
    texts.map((_, sheet) => watched(sheet)),
    { isWritten, written, open: openAreas(added) },
    file.names(),
  )
  for (const [sheet, formulas] of freed.entries())
    for (const place of formulas.places()) changes[sheet]!.set(place, { formula: formulas.at(place), isStale: false })
  for (const { sheet, area } of touched)
    for (const place of placesIn(area)) changes[sheet]!.set(place, { formula: freed[sheet]!.at(place), isStale: true })
  return touched.length + added.length
}

/** By sheet, where new formulas may come to fill cells beside their own. */
function openAreas(added: { sheet: number; place: Place; value: string }[]): (Area | undefined)[] {
  const areas: (Area | undefined)[] = []
  for (const { sheet, place, value } of added) {
    if (!spills(value)) continue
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
