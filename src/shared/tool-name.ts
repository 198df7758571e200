export const TEXT_EDITOR = 'developer__text_editor'
/** Where the tool permissions hold the rule for what the text editor only reads. For a model it is one tool. */
export const READING_RULE = `${TEXT_EDITOR}:view`

/** A tool's full name is that of its extension, two underscores, and its own. */
export function splitToolName(name: string): [extension: string, tool: string] {
  const at = name.lastIndexOf('__')
  return at < 0 ? ['', name] : [name.slice(0, at), name.slice(at + 2)]
}

/**
 * A place outside the chats' folders where a tool is always allowed is a folder if it ends with a slash, or else one file.
 * A root stands for itself alone.
 */
export const folderOfPlace = (place: string): string | undefined =>
  /[^:][\\/]$/.test(place) ? place.slice(0, -1) : undefined
