const hasControlCharacter = (text: string) => /[\0-\x1f\x7f]/.test(text)

/**
 * The line that starts the overseer in a shell. The path comes from the engine, which may be another machine's: the line
 * must run that file, whatever is in its name. Nothing for a path that no line can hold.
 */
export function launcherLine(path: string | null): string | null {
  if (path === null || hasControlCharacter(path)) return null
  const quoted = /["$`\\!]/.test(path) ? `'${path.replaceAll("'", "'\\''")}'` : `"${path}"`
  return `${quoted} --name vesk-overseer`
}
