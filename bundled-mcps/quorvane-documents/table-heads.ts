import { parseStructRef, tokenize } from '@borgar/fx/xlsx'
import { type CellChange, type Changes, isFormula } from './changed-sheet.ts'
import { childOf, elementsOf } from './office-package.ts'
import { addressOf, areaOf } from './sheet-text.ts'
import type { WorkbookFile } from './workbook-file.ts'

export interface RenamedColumn {
  table: string
  column: string
}

const same = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/**
 * The head of a table's column stands in its cell and in the table. Programs take the file for damaged when the two
 * differ.
 */
export function renameColumns({ pack }: WorkbookFile, sheet: string, changes: Changes<CellChange>): RenamedColumn[] {
  const renamed: RenamedColumn[] = []
  for (const { type, target } of pack.relations(sheet)) {
    const table = type === 'table' && pack.has(target) ? pack.xml(target).documentElement! : undefined
    if (!table || table.getAttribute('headerRowCount') === '0') continue
    const name = table.getAttribute('displayName') ?? ''
    const { top: row, left } = areaOf(table.getAttribute('ref') ?? '')
    const list = childOf(table, 'tableColumns')
    const columns = list ? elementsOf(list) : []
    for (const [i, column] of columns.entries()) {
      const place = { row, column: left + i }
      const change = changes.at(place)
      if (!change || !('value' in change)) continue
      const text = String(change.value ?? '')
      if (!text.trim() || isFormula(text))
        throw new Error(`${addressOf(place)} is the head of a column in the table "${name}" and needs a text.`)
      changes.set(place, { value: text, isText: true })
      const old = fromName(column.getAttribute('name') ?? '')
      if (text === old) continue
      column.setAttribute('name', text.replaceAll('\n', '_x000a_'))
      renamed.push({ table: name, column: old })
    }
    const heads = columns.map((column) => column.getAttribute('name')!.toLowerCase())
    if (new Set(heads).size < heads.length) throw new Error(`Two columns of the table "${name}" would have one head.`)
  }
  return renamed
}

const fromName = (name: string) => name.replace(/_x000[ad]_/gi, '\n')

/** The column that a formula would no longer find. */
export const lostColumn = (formula: string, renamed: RenamedColumn[]): RenamedColumn | undefined =>
  renamed.length === 0 || !formula.includes('[')
    ? undefined
    : tokenize(formula)
        .filter(({ type }) => type === 'structured')
        .map(({ value }) => parseStructRef(value))
        .flatMap((found) =>
          renamed.filter(
            ({ table, column }) =>
              same(found?.table || table, table) && found?.columns?.some((other) => same(other, column)),
          ),
        )[0]
