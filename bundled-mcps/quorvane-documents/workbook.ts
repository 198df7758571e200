import type { Document, Element } from '@xmldom/xmldom'
import { tableToMarkdown } from './markdown.ts'
import { allOf, childOf, elementsOf, escapeXml, HEADER, importXml, OfficePackage, R } from './office-package.ts'

const S = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export type CellValue = string | number | boolean | null

const columnName = (column: number): string =>
  column < 0 ? '' : columnName(Math.floor(column / 26) - 1) + String.fromCharCode(65 + (column % 26))

/** Both counted from 0. */
function placeOf(address: string): { row: number; column: number } {
  const [, letters = '', digits = ''] = /^([A-Z]{1,3})([1-9]\d{0,6})$/i.exec(address.trim()) ?? []
  const column = [...letters.toUpperCase()].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
  const row = Number(digits) - 1
  if (!letters || column > 16383 || row > 1048575) throw new Error(`${address} is no cell, such as B2.`)
  return { row, column }
}

const sheetsOf = (pack: OfficePackage) => {
  const main = pack.main()
  const targets = new Map(pack.relations(main).map(({ id, target }) => [id, target]))
  return allOf(pack.xml(main), 'sheet').flatMap((element) => {
    const part = targets.get(element.getAttributeNS(R, 'id') ?? '')
    return part ? [{ name: element.getAttribute('name') ?? '', part }] : []
  })
}

/** Rows and cells may leave their place out when they follow the one before. */
function numberCells(data: Element): Element[] {
  let row = 0
  return elementsOf(data).map((line) => {
    row = Number(line.getAttribute('r')) || row + 1
    line.setAttribute('r', String(row))
    let column = -1
    for (const cell of elementsOf(line)) {
      const address = cell.getAttribute('r')
      column = address ? placeOf(address).column : column + 1
      cell.setAttribute('r', `${columnName(column)}${row}`)
    }
    return line
  })
}

// ---------------------------------------------------------------- reading

/** Which cell styles show a number as a date. */
function dateStyles(pack: OfficePackage): Set<number> {
  const part = pack.related(pack.main(), 'styles')
  if (!part) return new Set()
  const styles = pack.xml(part)
  const own = new Map(
    allOf(styles, 'numFmt').map((format) => [
      Number(format.getAttribute('numFmtId')),
      /[ymdhs]/i.test((format.getAttribute('formatCode') ?? '').replace(/"[^"]*"|\\.|\[[^\]]*\]/g, '')),
    ]),
  )
  const isDate = (id: number) => own.get(id) ?? ((id >= 14 && id <= 22) || (id >= 45 && id <= 47))
  const formats = elementsOf(allOf(styles, 'cellXfs')[0] ?? styles)
  return new Set(formats.flatMap((format, i) => (isDate(Number(format.getAttribute('numFmtId'))) ? [i] : [])))
}

function dateText(serial: number, startsIn1904: boolean): string {
  const days = serial + (startsIn1904 ? 1462 : serial < 60 ? 1 : 0)
  const date = new Date(Math.round((days - 25569) * 86_400_000))
  if (Number.isNaN(date.getTime())) return String(serial)
  const [day = '', time = ''] = date.toISOString().split('T')
  if (serial < 1) return time.slice(0, 8)
  return serial % 1 === 0 ? day : `${day} ${time.slice(0, 8)}`
}

const textOf = (element: Element) =>
  allOf(element, 't')
    .filter((text) => (text.parentNode as Element).localName !== 'rPh')
    .map((text) => text.textContent)
    .join('')

export function readWorkbook(pack: OfficePackage, only?: string): string {
  const main = pack.main()
  const stringsPart = pack.related(main, 'sharedStrings')
  const strings = stringsPart ? allOf(pack.xml(stringsPart), 'si').map(textOf) : []
  const dates = dateStyles(pack)
  const startsIn1904 = ['1', 'true'].includes(allOf(pack.xml(main), 'workbookPr')[0]?.getAttribute('date1904') ?? '')
  const shown = (cell: Element): string => {
    const value = childOf(cell, 'v')?.textContent ?? ''
    const type = cell.getAttribute('t') ?? 'n'
    if (type === 's') return strings[Number(value)] ?? ''
    if (type === 'inlineStr') return textOf(cell)
    if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
    return type === 'n' && value && dates.has(Number(cell.getAttribute('s')))
      ? dateText(Number(value), startsIn1904)
      : value
  }
  const sheets = sheetsOf(pack)
  const wanted = only === undefined ? sheets : sheets.filter(({ name }) => sameName(name, only))
  if (wanted.length === 0)
    throw new Error(`There is no sheet "${only}". The sheets: ${sheets.map(({ name }) => name).join(', ')}`)
  return wanted
    .map(({ name, part }) => {
      const data = allOf(pack.xml(part), 'sheetData')[0]
      const rows = (data ? numberCells(data) : []).flatMap((line) => {
        const cells: string[] = []
        for (const cell of elementsOf(line)) {
          const formula = childOf(cell, 'f')?.textContent
          const text = shown(cell) + (formula ? ` (=${formula})` : '')
          if (text.trim()) cells[placeOf(cell.getAttribute('r')!).column] = text.trim()
        }
        return cells.length > 0 ? [[line.getAttribute('r')!, ...Array.from(cells, (text) => text ?? '')]] : []
      })
      const width = Math.max(0, ...rows.map((row) => row.length)) - 1
      if (rows.length === 0) return `## ${name}\n\nThis sheet is empty.`
      return `## ${name}\n\n${tableToMarkdown([['', ...Array.from({ length: width }, (_, i) => columnName(i))], ...rows])}`
    })
    .join('\n\n')
}

// ---------------------------------------------------------------- writing

const sameName = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

export const emptyWorkbook = (): OfficePackage => {
  const pack = OfficePackage.empty()
  pack.add(
    'xl/workbook.xml',
    `${HEADER}<workbook xmlns="${S}" xmlns:r="${R}"><sheets/></workbook>`,
    `${TYPE}.sheet.main+xml`,
  )
  pack.relate('', 'officeDocument', 'xl/workbook.xml')
  pack.add(
    'xl/styles.xml',
    `${HEADER}<styleSheet xmlns="${S}"><fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs></styleSheet>`,
    `${TYPE}.styles+xml`,
  )
  pack.relate('xl/workbook.xml', 'styles', 'xl/styles.xml')
  return pack
}

function addSheet(pack: OfficePackage, name: string, rows: CellValue[][], firstColumn: number): string {
  if (name.length > 31 || /[[\]:*?/\\]|^'|'$/.test(name) || !name.trim())
    throw new Error(`"${name}" cannot name a sheet: at most 31 characters, and none of [ ] : * ? / \\`)
  const main = pack.main()
  const numbers = pack.names().map((part) => Number(/worksheets\/sheet(\d+)\.xml$/.exec(part)?.[1] ?? 0))
  const part = `xl/worksheets/sheet${Math.max(0, ...numbers) + 1}.xml`
  const width = Math.max(0, ...rows.map((row) => row.length))
  const columns = Array.from({ length: width }, (_, i) => {
    const longest = Math.max(...rows.map((row) => String(row[i] ?? '').length))
    return `<col min="${firstColumn + i + 1}" max="${firstColumn + i + 1}" width="${Math.min(60, Math.max(9, longest + 2))}" customWidth="1"/>`
  })
  const cols = columns.length > 0 ? `<cols>${columns.join('')}</cols>` : ''
  pack.add(part, `${HEADER}<worksheet xmlns="${S}">${cols}<sheetData/></worksheet>`, `${TYPE}.worksheet+xml`)
  const workbook = pack.xml(main)
  const list = allOf(workbook, 'sheets')[0]!
  const element = workbook.createElementNS(S, 'sheet')
  element.setAttribute('name', name)
  element.setAttribute(
    'sheetId',
    String(Math.max(0, ...elementsOf(list).map((sheet) => Number(sheet.getAttribute('sheetId')))) + 1),
  )
  element.setAttributeNS(R, 'r:id', pack.relate(main, 'worksheet', part))
  list.appendChild(element)
  return part
}

/** Writes rows of values from a cell on. A sheet of a new name is added. */
export function writeCells(pack: OfficePackage, sheet: string, address: string, rows: CellValue[][]): void {
  const start = placeOf(address)
  const part =
    sheetsOf(pack).find(({ name }) => sameName(name, sheet))?.part ?? addSheet(pack, sheet, rows, start.column)
  const document = pack.xml(part)
  const root = document.documentElement!
  const data = childOf(root, 'sheetData')
  if (!data) throw new Error(`"${sheet}" holds no cells.`)
  const lines = new Map(numberCells(data).map((line) => [Number(line.getAttribute('r')), line]))
  let last = Math.max(0, ...lines.keys())
  rows.forEach((values, i) => {
    const number = start.row + i + 1
    let line = lines.get(number)
    if (!line) {
      line = document.createElementNS(S, 'row')
      line.setAttribute('r', String(number))
      const next = number > last ? null : elementsOf(data).find((other) => Number(other.getAttribute('r')) > number)
      data.insertBefore(line, next ?? null)
      last = Math.max(last, number)
    }
    line.removeAttribute('spans')
    for (const [j, value] of values.entries()) writeCell(document, line, start.column + j, value)
  })
  const dimension = childOf(root, 'dimension')
  if (dimension) root.removeChild(dimension)
  calculateAgain(pack)
}

function writeCell(document: Document, line: Element, column: number, value: CellValue): void {
  const address = `${columnName(column)}${line.getAttribute('r')}`
  const cells = elementsOf(line)
  let cell = cells.find((other) => other.getAttribute('r') === address)
  if (!cell) {
    if (value === null) return
    cell = document.createElementNS(S, 'c')
    cell.setAttribute('r', address)
    line.insertBefore(cell, cells.find((other) => placeOf(other.getAttribute('r')!).column > column) ?? null)
  }
  if (childOf(cell, 'f')?.getAttribute('ref'))
    throw new Error(`The formula in ${address} belongs to several cells and cannot be changed in one of them.`)
  while (cell.firstChild) cell.removeChild(cell.firstChild)
  cell.removeAttribute('t')
  if (value === null) return
  let content: string
  if (typeof value === 'number') content = `<v>${value}</v>`
  else if (typeof value === 'boolean') {
    cell.setAttribute('t', 'b')
    content = `<v>${Number(value)}</v>`
  } else if (value.startsWith('=') && value.length > 1) content = `<f>${escapeXml(value.slice(1))}</f>`
  else {
    cell.setAttribute('t', 'inlineStr')
    content = `<is><t xml:space="preserve">${escapeXml(value)}</t></is>`
  }
  for (const element of importXml(document, content, { '': S })) cell.appendChild(element)
}

/** Stored results no longer hold, nor does the list of the cells that have formulas. Some programs trust them all the same, so they go. */
function calculateAgain(pack: OfficePackage): void {
  const main = pack.main()
  for (const { part } of sheetsOf(pack))
    for (const formula of allOf(pack.xml(part), 'f')) {
      const cell = formula.parentNode as Element
      const result = childOf(cell, 'v')
      if (result) cell.removeChild(result)
      cell.removeAttribute('t')
    }
  const chain = pack.related(main, 'calcChain')
  if (chain) pack.remove(chain)
  const workbook = pack.xml(main)
  const root = workbook.documentElement!
  let settings = childOf(root, 'calcPr')
  if (!settings) {
    settings = workbook.createElementNS(S, 'calcPr')
    const before = ['sheets', 'functionGroups', 'externalReferences', 'definedNames']
    const previous = elementsOf(root).findLast(({ localName }) => before.includes(localName!))
    root.insertBefore(settings, previous?.nextSibling ?? null)
  }
  settings.setAttribute('fullCalcOnLoad', '1')
}
