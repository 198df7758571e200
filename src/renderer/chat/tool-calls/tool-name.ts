import { snakeToTitle } from '../../foundation/kit/snake-to-title.ts'

/** A tool's full name is that of its extension, two underscores, and its own. */
function splitToolName(name: string): [extension: string, tool: string] {
  const at = name.lastIndexOf('__')
  return at < 0 ? ['', name] : [name.slice(0, at), name.slice(at + 2)]
}

export const extensionPartOf = (name: string) => splitToolName(name)[0]
export const toolPartOf = (name: string) => splitToolName(name)[1]

/** "developer__text_editor" reads Text Editor. */
export const toolDisplayName = (name: string) => snakeToTitle(toolPartOf(name))

export function toolExtensionHint(name: string): string | undefined {
  const extension = extensionPartOf(name)
  return extension ? `${extension} extension` : undefined
}
