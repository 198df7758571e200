import { isScalar, parseDocument, visit } from 'yaml'

/** Each of them is looked for among all names before it, so a file of strangers could hold up its reader. */
const MOST_ALIASES = 500
/** A longer text takes many seconds to parse, and nobody writes one. */
const LONGEST = 2 ** 20

/** What a YAML text holds that anybody may have written. */
export function parseForeignYaml(text: string): unknown {
  if (text.length > LONGEST) throw new Error('It is longer than 1 MB.')
  // The parser would compare each key with all before it.
  const document = parseDocument(text, { logLevel: 'error', uniqueKeys: false })
  const [fault] = document.errors
  if (fault) throw fault
  let aliases = 0
  visit(document, {
    Alias: () => (++aliases > MOST_ALIASES ? visit.BREAK : undefined),
    Map: (_at, { items }) => {
      const keys = new Set<unknown>()
      for (const { key } of items) {
        if (isScalar(key) && keys.has(key.value)) throw new Error(`It has “${key.value}” twice in one place.`)
        if (isScalar(key)) keys.add(key.value)
      }
    },
  })
  if (aliases > MOST_ALIASES) throw new Error('It refers to its own parts too often.')
  return document.toJS()
}
