import type { ElementContent, Root } from 'hast'
import { type ComponentProps, lazy, memo, type ReactNode, Suspense } from 'react'
import Markdown, { type Components, type ExtraProps, type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { decodedUri } from '../../../shared/decoded-uri.ts'
import { useDrawn } from '../kit/use-drawn'
import { closeOpenSyntax } from './close-open-syntax'
import { CodeSnippet } from './code-snippet'
import { stripUnsafeUrl, urlProtocol } from './link-policy'
import { MessageLink } from './message-link'
import type { Block, Reference } from './read-blocks'
import { remarkChat } from './remark-chat'

const Typeset = lazy(() => import('./typeset'))

const textOf = (node: ElementContent): string => {
  if (node.type === 'text') return node.value
  return node.type === 'element' ? node.children.map(textOf).join('') : ''
}

const TableFrame = ({ children }: { children?: ReactNode }) => (
  <div data-table>
    <table>{children}</table>
  </div>
)

function Code({ node, className = '', children }: ComponentProps<'code'> & ExtraProps) {
  const math = /math-(inline|display)/.exec(className)?.[1]
  if (!math) return <code>{children}</code>
  return (
    <span data-math={math}>
      <Suspense>
        <Typeset tex={node!.children.map(textOf).join('')} isDisplay={math === 'display'} />
      </Suspense>
    </span>
  )
}

function Preformatted({ node, children }: ComponentProps<'pre'> & ExtraProps) {
  const code = node?.children[0]
  if (code?.type !== 'element') return <pre>{children}</pre>
  const classes = String(code.properties.className ?? '')
  if (classes.includes('math-display')) return children
  return (
    <CodeSnippet language={/language-(\w+)/.exec(classes)?.[1] ?? 'text'}>
      {textOf(code).replace(/\n$/, '')}
    </CodeSnippet>
  )
}

const components: Components = {
  a: ({ node, href = '', ...rest }) =>
    'data-footnote-ref' in rest ? (
      decodedUri(href.slice('#user-content-fn-'.length))
    ) : (
      <MessageLink {...rest} href={href} />
    ),
  code: Code,
  pre: Preformatted,
  table: ({ children }) => <TableFrame>{children}</TableFrame>,
  // An address without a scheme would be looked for beside the page, which on some systems is another computer.
  img: ({ node, src, alt = '', ...rest }) => (
    <img {...rest} alt={alt} src={src && urlProtocol(src) ? src : undefined} />
  ),
  // Notes stand where they are written.
  section: () => null,
}

/** Leaves the items of a list, or the rows of a table, without the element around them. */
const rehypePiece = () => (root: Root) => {
  root.children = root.children.flatMap((child) => {
    if (child.type !== 'element' || !/^(?:[ou]l|table)$/.test(child.tagName)) return [child]
    return child.children.filter((inner) => inner.type === 'element')
  })
}

const text: Options = {
  remarkPlugins: [remarkGfm, [remarkMath, { singleDollarTextMath: false }], remarkChat],
  components,
  urlTransform: stripUnsafeUrl,
}
const piece: Options = { ...text, rehypePlugins: [rehypePiece] }

/** So many lists and quotes inside one another are nothing to read, and the parser takes minutes for them. */
const TANGLE = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){40}/m

const Piece = memo(function Piece({ source, isPiece = false }: { source: string; isPiece?: boolean }) {
  if (TANGLE.test(source)) return <p>{source}</p>
  try {
    return Markdown({ ...(isPiece ? piece : text), children: source })
  } catch (error) {
    console.error('Error processing content:', error)
    return <p>{source}</p>
  }
})

/** While a text grows, what it refers to is not written yet, and is taken for granted. */
const expectedReferences = (source: string) => [
  ...Array.from(source.matchAll(/\[(\^[^\]\s]+)\](?!:)/g), ([, label]) => `[${label}]: .`),
  ...Array.from(source.matchAll(/\]\[([^\]]+)\]/g), ([, label]) => `[${label}]: <>`),
]

/** A piece with the references that it uses. They stand before it: the first one of a name counts. */
function withReferences(source: string, references: readonly Reference[], isTextGrowing: boolean) {
  if (!source.includes('[') || /^(?: {4}|\t)/.test(source)) return source
  const text = source.toLowerCase()
  const known = references.filter(({ label }) => text.includes(`[${label.toLowerCase()}]`)).map(({ line }) => line)
  const used = isTextGrowing ? [...known, ...expectedReferences(source)] : known
  return used.length ? `${used.join('\n\n')}\n\n${source}` : source
}

const NOTE = /^\[\^([^\]]+)\]:[ \t]*/

export const MarkdownBlock = memo(function MarkdownBlock({
  block: { kind, pieces },
  references,
  isTextGrowing,
  isOpen,
}: {
  block: Block
  references: readonly Reference[]
  isTextGrowing: boolean
  /** Whether the growing text ends in this block. */
  isOpen: boolean
}) {
  const drawn = useDrawn(pieces.length, 32)
  const shown = isOpen ? pieces.with(-1, closeOpenSyntax(kind, pieces.at(-1)!)) : pieces
  const [first = ''] = shown
  if (!first) return null
  if (kind === 'code') {
    const [opener = ''] = first.split('\n', 1)
    const language = /^[`~]+\s*(\w+)/.exec(opener)?.[1] ?? 'text'
    return <CodeSnippet language={language}>{first.slice(opener.length + 1)}</CodeSnippet>
  }
  if (kind === 'text') return <Piece source={withReferences(first, references, isTextGrowing)} />
  if (kind === 'note')
    return (
      <div data-note>
        <span>{NOTE.exec(first)?.[1]}</span>
        <div>
          <Piece
            source={withReferences(first.replace(NOTE, '').replace(/\n {1,4}/g, '\n'), references, isTextGrowing)}
          />
        </div>
      </div>
    )
  const inside = shown.slice(0, drawn).map((source, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece never changes its place
    <Piece key={i} isPiece source={withReferences(source, references, isTextGrowing)} />
  ))
  if (kind === 'table') return <TableFrame>{inside}</TableFrame>
  const start = /^ *\d+/.exec(first)
  return start ? <ol start={Number(start[0])}>{inside}</ol> : <ul>{inside}</ul>
})
