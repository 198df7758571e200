import type { Document, Element, Node } from '@xmldom/xmldom'
import { type Block, type Run, runsToMarkdown, tableToMarkdown } from './markdown.ts'
import {
  allOf,
  attributeOf,
  childOf,
  elementsOf,
  escapeXml,
  HEADER,
  importXml,
  OfficePackage,
  R,
} from './office-package.ts'

const W = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml'

// ---------------------------------------------------------------- reading

const isOn = (element: Element | undefined) =>
  element !== undefined && !['0', 'false', 'off'].includes(attributeOf(element) ?? '')

/** The parts of a paragraph in their order, without what was deleted while changes were followed. */
function runsOf(parent: Node, linkTarget: (id: string) => string | undefined, link?: string): Run[] {
  return elementsOf(parent).flatMap((child): Run[] => {
    switch (child.localName) {
      case 'del':
      case 'moveFrom':
      case 'Fallback':
      case 'pPr':
        return []
      case 'hyperlink':
        return runsOf(child, linkTarget, linkTarget(attributeOf(child, 'id') ?? ''))
      case 'r': {
        const style = childOf(child, 'rPr')
        const text = elementsOf(child)
          .map(
            (part) =>
              ({ t: part.textContent ?? '', tab: '\t', br: '\n', cr: '\n', noBreakHyphen: '-' })[part.localName!] ?? '',
          )
          .join('')
        const boxes = elementsOf(child).filter(({ localName }) => localName === 'AlternateContent')
        const run = {
          text,
          bold: isOn(childOf(style, 'b')),
          italic: isOn(childOf(style, 'i')),
          strike: isOn(childOf(style, 'strike')),
          link,
        }
        return [...(text ? [run] : []), ...boxes.flatMap((box) => runsOf(box, linkTarget, link))]
      }
      default:
        return runsOf(child, linkTarget, link)
    }
  })
}

export function readWord(pack: OfficePackage): string {
  const main = pack.main()
  const links = new Map(pack.relations(main).map(({ id, target }) => [id, target]))
  const headings = headingLevels(pack, main)
  const isOrdered = listKinds(pack, main)

  const paragraph = (element: Element): string => {
    const runs = runsOf(element, (id) => links.get(id))
    const properties = childOf(element, 'pPr')
    const level = headings.get(attributeOf(childOf(properties, 'pStyle')) ?? '')
    if (level)
      return `${'#'.repeat(level)} ${runs
        .map(({ text }) => text)
        .join('')
        .trim()}`
    const text = runsToMarkdown(runs).trimEnd()
    const list = childOf(properties, 'numPr')
    if (!list || !text) return text
    const depth = Number(attributeOf(childOf(list, 'ilvl')) ?? 0)
    return `${'  '.repeat(depth)}${isOrdered(attributeOf(childOf(list, 'numId')), depth) ? '1.' : '-'} ${text}`
  }
  const blocks = (parent: Node): string[] =>
    elementsOf(parent).flatMap((child) => {
      if (child.localName === 'p') return [paragraph(child)]
      if (child.localName === 'tbl')
        return [
          tableToMarkdown(
            elementsOf(child)
              .filter(({ localName }) => localName === 'tr')
              .map((row) =>
                elementsOf(row)
                  .filter(({ localName }) => localName === 'tc')
                  .map((cell) => blocks(cell).join(' ')),
              ),
          ),
        ]
      return ['sdt', 'sdtContent', 'ins', 'customXml'].includes(child.localName!) ? blocks(child) : []
    })
  const isItem = (text: string | undefined) => /^ *(-|1\.) /.test(text ?? '')
  const texts = blocks(bodyOf(pack.xml(main))).filter(Boolean)
  return texts
    .map((text, i) => text + (isItem(text) && isItem(texts[i + 1]) ? '\n' : '\n\n'))
    .join('')
    .trimEnd()
}

const bodyOf = (document: Document): Element => {
  const body = childOf(document.documentElement, 'body')
  if (!body) throw new Error('This Word document has no text.')
  return body
}

function headingLevels(pack: OfficePackage, main: string): Map<string, number> {
  const part = pack.related(main, 'styles')
  if (!part) return new Map()
  return new Map(
    allOf(pack.xml(part), 'style').flatMap((style): [string, number][] => {
      const name = attributeOf(childOf(style, 'name'))?.toLowerCase() ?? ''
      const level = name === 'title' ? 1 : Number(/^heading ([1-6])$/.exec(name)?.[1])
      return level ? [[attributeOf(style, 'styleId') ?? '', level]] : []
    }),
  )
}

function listKinds(pack: OfficePackage, main: string): (list: string | undefined, depth: number) => boolean {
  const part = pack.related(main, 'numbering')
  if (!part) return () => false
  const numbering = pack.xml(part)
  return (list, depth) => {
    const num = allOf(numbering, 'num').find((element) => attributeOf(element, 'numId') === list)
    const id = attributeOf(childOf(num, 'abstractNumId'))
    const kind = allOf(numbering, 'abstractNum').find((element) => attributeOf(element, 'abstractNumId') === id)
    const level = kind && elementsOf(kind).find((element) => attributeOf(element, 'ilvl') === String(depth))
    return Boolean(level) && attributeOf(childOf(level, 'numFmt')) !== 'bullet'
  }
}

// ---------------------------------------------------------------- writing

const heading = (level: number, size: number, before: number) =>
  `<w:style w:type="paragraph" w:styleId="Heading${level}"><w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/><w:pPr><w:keepNext/><w:spacing w:before="${before}" w:after="80"/><w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr><w:b/><w:color w:val="1F2A44"/><w:sz w:val="${size}"/></w:rPr></w:style>`

/** The styles that are added to a document when it has none of that name. */
const STYLES: Record<string, string> = {
  'heading 1': heading(1, 36, 360),
  'heading 2': heading(2, 28, 320),
  'heading 3': heading(3, 24, 240),
  'heading 4': heading(4, 22, 200),
  'heading 5': heading(5, 22, 160),
  'heading 6': heading(6, 22, 160),
  'List Paragraph':
    '<w:style w:type="paragraph" w:styleId="ListParagraph"><w:name w:val="List Paragraph"/><w:basedOn w:val="Normal"/><w:qFormat/><w:pPr><w:spacing w:after="60"/><w:ind w:left="720"/></w:pPr></w:style>',
  Quote:
    '<w:style w:type="paragraph" w:styleId="Quote"><w:name w:val="Quote"/><w:basedOn w:val="Normal"/><w:qFormat/><w:pPr><w:pBdr><w:left w:val="single" w:sz="18" w:space="10" w:color="CBD5E1"/></w:pBdr><w:ind w:left="360"/></w:pPr><w:rPr><w:color w:val="5A6A7F"/></w:rPr></w:style>',
  'Source Code':
    '<w:style w:type="paragraph" w:customStyle="1" w:styleId="SourceCode"><w:name w:val="Source Code"/><w:basedOn w:val="Normal"/><w:qFormat/><w:pPr><w:shd w:val="clear" w:color="auto" w:fill="F1F5F9"/><w:spacing w:line="240" w:lineRule="auto"/></w:pPr><w:rPr><w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/><w:sz w:val="18"/></w:rPr></w:style>',
  Hyperlink:
    '<w:style w:type="character" w:styleId="Hyperlink"><w:name w:val="Hyperlink"/><w:rPr><w:color w:val="1D4ED8"/><w:u w:val="single"/></w:rPr></w:style>',
  'Table Grid': `<w:style w:type="table" w:styleId="TableGrid"><w:name w:val="Table Grid"/><w:tblPr><w:tblBorders>${['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map((side) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="CBD5E1"/>`).join('')}</w:tblBorders><w:tblCellMar><w:left w:w="108" w:type="dxa"/><w:right w:w="108" w:type="dxa"/></w:tblCellMar></w:tblPr></w:style>`,
}

export const emptyWord = (): OfficePackage => {
  const pack = OfficePackage.empty()
  pack.add(
    'word/document.xml',
    `${HEADER}<w:document xmlns:w="${W}" xmlns:r="${R}"><w:body><w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1304" w:right="1304" w:bottom="1304" w:left="1304" w:header="708" w:footer="708" w:gutter="0"/></w:sectPr></w:body></w:document>`,
    `${TYPE}.document.main+xml`,
  )
  pack.relate('', 'officeDocument', 'word/document.xml')
  pack.add(
    'word/styles.xml',
    `${HEADER}<w:styles xmlns:w="${W}"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Calibri" w:cs="Calibri"/><w:sz w:val="22"/><w:szCs w:val="22"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after="140" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style></w:styles>`,
    `${TYPE}.styles+xml`,
  )
  pack.relate('word/document.xml', 'styles', 'word/styles.xml')
  return pack
}

/** Adds the blocks at the end, in the document's own styles where it has them. */
export function addToWord(pack: OfficePackage, blocks: Block[]): void {
  const main = pack.main()
  const document = pack.xml(main)
  const body = bodyOf(document)
  const styleId = styleFinder(pack, main)
  const listId = listMaker(pack, main)

  const run = ({ text, bold, italic, strike, code, link }: Run): string => {
    const style = [
      link ? `<w:rStyle w:val="${styleId('Hyperlink')}"/>` : '',
      code ? '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/>' : '',
      bold ? '<w:b/>' : '',
      italic ? '<w:i/>' : '',
      strike ? '<w:strike/>' : '',
    ].join('')
    const lines = text.split('\n').map((line) => `<w:t xml:space="preserve">${escapeXml(line)}</w:t>`)
    const made = `<w:r>${style && `<w:rPr>${style}</w:rPr>`}${lines.join('<w:br/>')}</w:r>`
    return link ? `<w:hyperlink r:id="${pack.relate(main, 'hyperlink', link, true)}">${made}</w:hyperlink>` : made
  }
  const paragraph = (runs: Run[], style?: string, more = '') =>
    `<w:p><w:pPr>${style ? `<w:pStyle w:val="${styleId(style)}"/>` : ''}${more}</w:pPr>${runs.map(run).join('')}</w:p>`
  const table = (rows: Run[][][]) => {
    const width = Math.max(...rows.map((row) => row.length))
    const cell = (runs: Run[], isHead: boolean) =>
      `<w:tc><w:tcPr><w:tcW w:w="${Math.floor(5000 / width)}" w:type="pct"/>${isHead ? '<w:shd w:val="clear" w:color="auto" w:fill="F1F5F9"/>' : ''}</w:tcPr>${paragraph(isHead ? runs.map((part) => ({ ...part, bold: true })) : runs, undefined, '<w:spacing w:before="40" w:after="40"/>')}</w:tc>`
    const line = (row: Run[][], i: number) =>
      `<w:tr>${i === 0 ? '<w:trPr><w:tblHeader/></w:trPr>' : ''}${Array.from({ length: width }, (_, column) => cell(row[column] ?? [], i === 0)).join('')}</w:tr>`
    // Word joins a table with one that follows it at once, so a paragraph stands after each.
    return `<w:tbl><w:tblPr><w:tblStyle w:val="${styleId('Table Grid')}"/><w:tblW w:w="5000" w:type="pct"/></w:tblPr><w:tblGrid>${'<w:gridCol/>'.repeat(width)}</w:tblGrid>${rows.map(line).join('')}</w:tbl><w:p/>`
  }
  const xml = blocks.map((block) => {
    switch (block.kind) {
      case 'heading':
        return paragraph(block.runs, `heading ${block.level}`)
      case 'item':
        return paragraph(
          block.runs,
          'List Paragraph',
          `<w:numPr><w:ilvl w:val="${Math.min(block.depth, 8)}"/><w:numId w:val="${listId(block.list, block.ordered)}"/></w:numPr>`,
        )
      case 'quote':
        return paragraph(block.runs, 'Quote')
      case 'code':
        return paragraph([{ text: block.text }], 'Source Code')
      case 'table':
        return table(block.rows)
      case 'rule':
        return paragraph(
          [],
          undefined,
          '<w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="CBD5E1"/></w:pBdr>',
        )
      default:
        return paragraph(block.runs)
    }
  })
  const last = elementsOf(body).findLast(({ localName }) => localName === 'sectPr') ?? null
  for (const element of importXml(document, xml.join(''), { w: W, r: R })) body.insertBefore(element, last)
}

/** The document's own style of a name, whatever it calls it inside; without one, ours is added. */
function styleFinder(pack: OfficePackage, main: string): (name: string) => string {
  let part = pack.related(main, 'styles')
  if (!part) {
    part = 'word/styles.xml'
    pack.add(part, `${HEADER}<w:styles xmlns:w="${W}"/>`, `${TYPE}.styles+xml`)
    pack.relate(main, 'styles', part)
  }
  const styles = pack.xml(part)
  return (name) => {
    const same = allOf(styles, 'style').find(
      (style) => attributeOf(childOf(style, 'name'))?.toLowerCase() === name.toLowerCase(),
    )
    if (same) return attributeOf(same, 'styleId')!
    const [added] = importXml(styles, STYLES[name]!, { w: W })
    styles.documentElement!.appendChild(added!)
    return attributeOf(added, 'styleId')!
  }
}

const MARKS = ['•', '◦', '▪']

/** Gives each list a numbering of its own, so that every ordered list begins at 1. */
function listMaker(pack: OfficePackage, main: string): (list: number, ordered: boolean) => number {
  const made = new Map<string, number>()
  return (list, ordered) => {
    const key = `${list} ${ordered}`
    const known = made.get(key)
    if (known !== undefined) return known
    let part = pack.related(main, 'numbering')
    if (!part) {
      part = 'word/numbering.xml'
      pack.add(part, `${HEADER}<w:numbering xmlns:w="${W}"/>`, `${TYPE}.numbering+xml`)
      pack.relate(main, 'numbering', part)
    }
    const numbering = pack.xml(part)
    const root = numbering.documentElement!
    const next = (tag: string, id: string) =>
      Math.max(0, ...allOf(numbering, tag).map((element) => Number(attributeOf(element, id)))) + 1
    const kind = next('abstractNum', 'abstractNumId')
    const id = next('num', 'numId')
    const levels = Array.from({ length: 9 }, (_, level) => {
      const text = ordered ? `%${level + 1}.` : MARKS[level % MARKS.length]
      return `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${ordered ? 'decimal' : 'bullet'}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${360 * (level + 1)}" w:hanging="360"/></w:pPr></w:lvl>`
    })
    const [definition, use] = importXml(
      numbering,
      `<w:abstractNum w:abstractNumId="${kind}"><w:multiLevelType w:val="hybridMultilevel"/>${levels.join('')}</w:abstractNum><w:num w:numId="${id}"><w:abstractNumId w:val="${kind}"/></w:num>`,
      { w: W },
    )
    // All definitions stand before all uses.
    root.insertBefore(definition!, allOf(numbering, 'num')[0] ?? null)
    root.insertBefore(use!, allOf(numbering, 'num').at(-1)?.nextSibling ?? null)
    made.set(key, id)
    return id
  }
}
