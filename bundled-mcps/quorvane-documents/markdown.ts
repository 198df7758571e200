import type { PhrasingContent, RootContent } from 'mdast'
import remarkGfm from 'remark-gfm'
import remarkParse from 'remark-parse'
import { unified } from 'unified'

export interface Run {
  text: string
  bold?: boolean
  italic?: boolean
  strike?: boolean
  code?: boolean
  link?: string
}

/** What Word documents and slides are made of. The items of one list share its number. */
export type Block =
  | { kind: 'heading'; level: number; runs: Run[] }
  | { kind: 'paragraph' | 'quote'; runs: Run[] }
  | { kind: 'item'; list: number; ordered: boolean; depth: number; runs: Run[] }
  | { kind: 'code'; text: string }
  | { kind: 'table'; rows: Run[][][] }
  | { kind: 'rule' }

function runsOf(nodes: PhrasingContent[], style: Omit<Run, 'text'> = {}): Run[] {
  return nodes.flatMap((node): Run[] => {
    switch (node.type) {
      case 'text':
        return [{ ...style, text: node.value }]
      case 'inlineCode':
        return [{ ...style, text: node.value, code: true }]
      case 'break':
        return [{ ...style, text: '\n' }]
      case 'strong':
        return runsOf(node.children, { ...style, bold: true })
      case 'emphasis':
        return runsOf(node.children, { ...style, italic: true })
      case 'delete':
        return runsOf(node.children, { ...style, strike: true })
      case 'link':
        return runsOf(node.children, { ...style, link: node.url })
      case 'image':
        return node.alt ? [{ ...style, text: node.alt }] : []
      case 'html':
        return [{ ...style, text: node.value }]
      default:
        return 'children' in node ? runsOf(node.children as PhrasingContent[], style) : []
    }
  })
}

export function parseMarkdown(markdown: string): Block[] {
  let lists = 0
  const blocksOf = (nodes: RootContent[], kind: 'paragraph' | 'quote' = 'paragraph', depth = 0): Block[] =>
    nodes.flatMap((node): Block[] => {
      switch (node.type) {
        case 'heading':
          return [{ kind: 'heading', level: node.depth, runs: runsOf(node.children) }]
        case 'paragraph':
          return [{ kind, runs: runsOf(node.children) }]
        case 'blockquote':
          return blocksOf(node.children, 'quote', depth)
        case 'code':
          return [{ kind: 'code', text: node.value }]
        case 'html':
          return [{ kind, runs: [{ text: node.value }] }]
        case 'thematicBreak':
          return [{ kind: 'rule' }]
        case 'table':
          return [
            { kind: 'table', rows: node.children.map((row) => row.children.map((cell) => runsOf(cell.children))) },
          ]
        case 'list': {
          const list = ++lists
          return node.children.flatMap(({ children: [first, ...rest] }) => [
            {
              kind: 'item' as const,
              list,
              ordered: Boolean(node.ordered),
              depth,
              runs: first?.type === 'paragraph' ? runsOf(first.children) : [],
            },
            ...blocksOf(first && first.type !== 'paragraph' ? [first, ...rest] : rest, kind, depth + 1),
          ])
        }
        default:
          return []
      }
    })
  return blocksOf(unified().use(remarkParse).use(remarkGfm).parse(markdown).children)
}

export const plainText = (runs: Run[]): string => runs.map(({ text }) => text).join('')

/** Runs as Markdown again; neighbours of one style are joined first. */
export function runsToMarkdown(runs: Run[]): string {
  const joined: Run[] = []
  for (const run of runs) {
    const last = joined.at(-1)
    if (last && styleOf(last) === styleOf(run)) last.text += run.text
    else joined.push({ ...run })
  }
  return joined
    .map(({ text, bold, italic, strike, link }) => {
      const mark = `${strike ? '~~' : ''}${bold ? '**' : ''}${italic ? '*' : ''}`
      const marked = text.replace(/\S(.*\S)?/s, (words) => mark + words + [...mark].reverse().join(''))
      return link && text.trim() ? `[${marked}](${link})` : marked
    })
    .join('')
}

const styleOf = ({ bold, italic, strike, code, link }: Run) =>
  JSON.stringify([Boolean(bold), Boolean(italic), Boolean(strike), Boolean(code), link])

export function tableToMarkdown(rows: string[][]): string {
  const width = Math.max(0, ...rows.map((row) => row.length))
  const line = (cells: string[]) =>
    `| ${Array.from({ length: width }, (_, i) => (cells[i] ?? '').replace(/\s*\n\s*/g, ' ').replaceAll('|', '\\|')).join(' | ')} |`
  const [head = [], ...rest] = rows
  return [line(head), `|${' --- |'.repeat(width)}`, ...rest.map(line)].join('\n')
}
