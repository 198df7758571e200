import type { Nodes, Parents, Root } from 'mdast'
import { CONTAINERS } from './outline.ts'
import { hasRawHtml } from './raw-html.ts'

const withBreaks = (text: string): Nodes[] =>
  text.split(/\r?\n/).flatMap((value, i) => [...(i ? [{ type: 'break' as const }] : []), { type: 'text', value }])

/** A node that is drawn as the element of that name. */
const element = (hName: string, children: Nodes[], hProperties = {}) =>
  ({ type: 'element', children, data: { hName, hProperties } }) as unknown as Nodes

/** A tag that would have made its line a block of code, had that not been a row or a part of a paragraph. */
const isRawTag = (node: Nodes) => node.type === 'html' && node.value.split('\n').some(hasRawHtml)

function withoutBlankEnd(code: string) {
  const end = code.indexOf('\n', code.trimEnd().length)
  return end < 0 ? code : code.slice(0, end)
}

function adapted(node: Nodes, parent: Parents, hasRawTags: boolean): Nodes | Nodes[] {
  switch (node.type) {
    case 'text':
      return withBreaks(node.value)
    case 'html':
      if (parent.type === 'root' || CONTAINERS.has(parent.type))
        return { type: 'code', lang: 'html', value: node.value }
      return hasRawTags ? { type: 'inlineCode', value: node.value } : withBreaks(node.value)
    case 'code':
      // A fence that is never closed takes along more or fewer blank lines, by what follows its item or quote.
      return parent.type !== 'root' && node === parent.children.at(-1)
        ? { ...node, value: withoutBlankEnd(node.value) }
        : node
    case 'footnoteReference':
      return element('sup', withBreaks(node.label!))
    case 'footnoteDefinition':
      return element('div', [element('span', withBreaks(node.label!)), element('div', node.children)], { dataNote: '' })
    default:
      return node
  }
}

function adapt(node: Nodes) {
  if (!('children' in node)) return
  const children = node.children as Nodes[]
  const [only, another] = children
  if (node.type === 'paragraph' && only?.type === 'inlineMath' && !another)
    only.data = { ...only.data, hProperties: { className: ['math-display'] } }
  children.forEach(adapt)
  const hasRawTags = children.some(isRawTag)
  node.children = children.flatMap((child) => adapted(child, node, hasRawTags)) as never
}

/**
 * As people write in a chat: a single line feed breaks the line, a formula alone in its paragraph is displayed, notes
 * stand where they are written, and a tag in a table's cell is code.
 */
export const remarkChat = () => (root: Root) => adapt(root)
