import { type CellChange, Changes, newFormula } from './changed-sheet.ts'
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
import { CLOCK, touchedFormulas } from './touched-formulas.ts'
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
  const added = written.flatMap(({ sheet, ...place }) => {
    const text = newFormula(changes[sheet]!.at(place))
    return text ? [{ sheet, place, text }] : []
  })
  written.push(CLOCK)
  demandNames(file, renamed)
  /** Formulas that get a text of their own. */
  const freed = changes.map(() => new Changes<string>())

  function* watched(sheet: number): Generator<StoredFormula> {
    for (const formula of texts[sheet]!.formulas()) {
      if (attributeIn(formula.tag, 't') !== 'shared')
        for (const place of emptiedBy(formula, changes[sheet]!)) written.push({ sheet, ...place })
      if (changes[sheet]!.at(formula)) continue
      demandColumns(formula.text, addressOf(formula), renamed)
      const { from } = formula
      const isLost = from && (changes[sheet]!.at(from) || growth.formula(from.text, sheet, from) !== from.text)
      const filled = isLost ? formulaFiller(from.text, from)(formula) : formula.text
      const text = growth.formula(filled, sheet, formula)
      if (text !== formula.text) freed[sheet]!.set(formula, text)
      yield text === formula.text ? formula : { ...formula, text, from: undefined }
    }
  }

  const touched = await touchedFormulas(
    texts.map((_, sheet) => watched(sheet)),
    { written, open: openAreas(added) },
    file.names(),
  )
  for (const [sheet, formulas] of freed.entries())
    for (const place of formulas.places()) changes[sheet]!.set(place, { formula: formulas.at(place), isStale: false })
  for (const { sheet, area } of touched)
    for (const place of placesIn(area)) changes[sheet]!.set(place, { formula: freed[sheet]!.at(place), isStale: true })
  return touched.length + added.length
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
