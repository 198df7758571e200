import type { Nodes, RootContent } from 'mdast'
import remarkParse from 'remark-parse'
import { type PluggableList, type Processor, unified } from 'unified'
import { WRITTEN_FORMULAS, WRITTEN_MARKDOWN } from '../../../shared/written-markdown.ts'
import { linkTargets } from './link-targets.ts'
import { fenceRawHtml } from './raw-html.ts'
import { barsInCode } from './table-bars.ts'
import { windowsPaths } from './windows-paths.ts'

/** The markdown of words, without formulas. */
export const CHAT_MARKDOWN: PluggableList = [...WRITTEN_MARKDOWN, linkTargets, windowsPaths, barsInCode]

/** The markdown that is read here. Who cuts a text and who draws it go by the same rules. */
export const GRAMMAR: PluggableList = [...CHAT_MARKDOWN, ...WRITTEN_FORMULAS, fenceRawHtml]

/** So many lists, quotes and notes inside one another are nothing to read, and the parser takes minutes for them. */
const TANGLE = /^(?![-* \t]*$)(?:[ \t]*(?:>|\[\^[^\]\s]+\]:|(?:[-*+]|\d{1,9}[.)])[ \t])){40}/gm
const TANGLED_LINE = new RegExp(`(${TANGLE.source}).*`, 'gm')

/** Each of these has the parser read on to the end of the text for what would close it. */
const MOST_OPENINGS = 200

export const isTangled = (source: string) =>
  source.search(TANGLE) >= 0 || source.split(/<[!?]/, MOST_OPENINGS + 1).length > MOST_OPENINGS

const INLINE = 'attention autolink codeText htmlText labelEnd labelStartImage labelStartLink'.split(' ')

/** The rules for words take most of the parser's time, also to set up, and have no say in where a block ends. */
function blocksOnly(this: Processor) {
  const { micromarkExtensions: syntax = [], fromMarkdownExtensions: building = [] } = this.data()
  this.data('micromarkExtensions', [
    ...syntax.map(({ text, insideSpan, ...rest }) => rest),
    { disable: { null: INLINE } },
  ])
  this.data(
    'fromMarkdownExtensions',
    building.flat().map(({ transforms, ...rest }) => rest),
  )
}

const parser = unified().use(remarkParse).use(GRAMMAR).use(blocksOnly).freeze()

/** The end of a growing text is asked for twice in a row: to cut it, and to close what is open in it. */
let last = { source: '', blocks: [] as readonly RootContent[] }

/** The blocks that the parser finds in a text, with their words left unread. */
export function outline(source: string): readonly RootContent[] {
  if (source !== last.source) last = { source, blocks: parser.parse(source.replace(TANGLED_LINE, '$1x')).children }
  return last.blocks
}

/** The nodes that hold blocks. */
export const CONTAINERS = new Set(['list', 'listItem', 'blockquote', 'footnoteDefinition'])

/** Counted from 0. */
export const firstLine = (node: Nodes) => node.position!.start.line - 1
