import type { Nodes, Root } from 'mdast'

const withBreaks = (text: string): Nodes[] =>
  text.split(/\r?\n/).flatMap((value, i) => [...(i ? [{ type: 'break' as const }] : []), { type: 'text', value }])

function adapt(node: Nodes) {
  if (!('children' in node)) return
  const children = node.children as Nodes[]
  const [only, another] = children
  if (node.type === 'paragraph' && only?.type === 'inlineMath' && !another)
    only.data = { ...only.data, hProperties: { className: ['math-display'] } }
  children.forEach(adapt)
  node.children = children.flatMap((child) => (child.type === 'text' ? withBreaks(child.value) : child)) as never
}

/** As people write in a chat: a single line feed breaks the line, and a formula alone in its paragraph is displayed. */
export const remarkChat = () => (root: Root) => adapt(root)
