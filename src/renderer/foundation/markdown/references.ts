import type { Definition, Nodes } from 'mdast'

/** What other blocks refer to by its label: the target of a link, or a note, whose label begins with "^". */
export interface Reference {
  label: string
  target?: Definition
}

/** By the key of their labels, in the order in which they are written. */
export type References = ReadonlyMap<string, readonly Reference[]>

/** The same for all the ways to write a label, also over two lines of a quote. Different labels may share one. */
const keyOf = (label: string) =>
  label
    .slice(Math.max(label.lastIndexOf('['), label.lastIndexOf(']')) + 1)
    .replace(/[\s>]/g, '')
    .toLowerCase()
    .toUpperCase()

function definedIn(node: Nodes): Reference[] {
  if (node.type === 'definition') return [{ label: node.identifier, target: node }]
  const inner = 'children' in node ? node.children.flatMap(definedIn) : []
  return node.type === 'footnoteDefinition' ? [{ label: `^${node.identifier}` }, ...inner] : inner
}

/** The first one of a label counts. */
export function withReferencesOf(nodes: readonly Nodes[], known: References): References {
  let all: Map<string, readonly Reference[]> | undefined
  for (const reference of nodes.flatMap(definedIn)) {
    const key = keyOf(reference.label)
    const alike = (all ?? known).get(key) ?? []
    if (alike.some(({ label, target }) => label === reference.label && !target === !reference.target)) continue
    all ??= new Map(known)
    all.set(key, [...alike, reference])
  }
  return all ?? known
}

/** All that a piece may refer to. Whether it does is for the parser to say. */
export function referencesFor(source: string, references: References): Reference[] {
  if (references.size === 0) return []
  const keys = new Set(source.split(']').slice(0, -1).map(keyOf))
  return [...keys].flatMap((key) => references.get(key) ?? [])
}

/** While a text grows, what it refers to is not written yet, and is taken for granted. */
export const expectedReferences = (source: string): Reference[] => [
  ...Array.from(source.matchAll(/\[(\^[^[\]\s]+)\](?!:)/g), ([, label]) => ({ label: label! })),
  ...Array.from(source.matchAll(/(?<![\w\]])\[[^[\]]*\]\[([^[\]^\n]+)\]/g), ([, label]) => ({
    label: label!,
    target: { type: 'definition' as const, identifier: label!, url: '' },
  })),
]

/** Lines to stand before a piece, from which the parser learns the labels. A rule ends the last of them. */
export function preambleOf(references: readonly Reference[]): string {
  // With a space, a link's label is not taken for a note's.
  const lines = references.map(({ label, target }) => (target ? `[ ${label} ]: #\n\n` : `[${label}]: x\n\n`))
  return lines.length > 0 ? `${lines.join('')}***\n\n` : ''
}
