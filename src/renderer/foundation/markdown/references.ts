import type { Definition, Nodes } from 'mdast'

/** What other blocks refer to by its label: the target of a link, or a note, whose label begins with "^". */
export interface Reference {
  label: string
  target?: Definition
  /** Where no text refers to anything, "[Anna]: https://a.example" is there to be read. */
  isSaid?: boolean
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

const keysIn = (text: string) => new Set(text.split(']').slice(0, -1).map(keyOf))

const DEFINITIONS = /^[^\w\n[]*\[[^\]\n]*\]:.*/gm

/** Who writes references has each address for one, or has forgotten it. */
function hasReferences(text: string) {
  const keys = keysIn(text.replace(DEFINITIONS, ''))
  return text.match(DEFINITIONS)?.some((line) => keys.has(keyOf(line.split(']', 1)[0]!)))
}

function definedIn(node: Nodes): Reference[] {
  if (node.type === 'definition') return [{ label: node.identifier, target: node }]
  const inner = 'children' in node ? node.children.flatMap(definedIn) : []
  return node.type === 'footnoteDefinition' ? [{ label: `^${node.identifier}` }, ...inner] : inner
}

const isBareAddress = ({ target }: Reference) => /^https?:/i.test(target?.url ?? '') && !target!.title

/** The first one of a label counts. `text` is all that may refer to them so far. */
export function withReferencesOf(nodes: readonly Nodes[], known: References, text: string): References {
  let all: Map<string, readonly Reference[]> | undefined
  let isSaid: boolean | undefined
  for (const reference of nodes.flatMap(definedIn)) {
    const key = keyOf(reference.label)
    const alike = (all ?? known).get(key) ?? []
    if (alike.some(({ label, target }) => label === reference.label && !target === !reference.target)) continue
    all ??= new Map(known)
    if (isBareAddress(reference)) isSaid ??= !hasReferences(text)
    all.set(key, [...alike, isSaid && isBareAddress(reference) ? { ...reference, isSaid } : reference])
  }
  return all ?? known
}

/** All that a piece may refer to. Whether it does is for the parser to say. */
export function referencesFor(source: string, references: References): Reference[] {
  if (references.size === 0) return []
  return [...keysIn(source)].flatMap((key) => references.get(key) ?? [])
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
