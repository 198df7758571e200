import { parseDocument, visit } from 'yaml'

/** Each of them is looked for among all names before it, so a file of strangers could hold up the engine. */
const MOST_ALIASES = 500

/** What a YAML text holds that anybody may have written. */
export function parseForeignYaml(text: string): unknown {
  const document = parseDocument(text, { logLevel: 'error' })
  const [fault] = document.errors
  if (fault) throw fault
  let aliases = 0
  visit(document, { Alias: () => (++aliases > MOST_ALIASES ? visit.BREAK : undefined) })
  if (aliases > MOST_ALIASES) throw new Error('It refers to its own parts too often.')
  return document.toJS()
}
