/** A tool's full name is that of its extension, two underscores, and its own. */
export function splitToolName(name: string): [extension: string, tool: string] {
  const at = name.lastIndexOf('__')
  return at < 0 ? ['', name] : [name.slice(0, at), name.slice(at + 2)]
}
