export const firstLineOf = (text: string) => text.trim().split('\n', 1)[0]!.trim()

/** In bytes a name can be four times as long, and a folder takes 255. */
const LONGEST_NAME = 60

/** Where a loop keeps its notes, unless the person says otherwise. */
export function defaultLoopStateFile(goal: string): string {
  const words = firstLineOf(goal)
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
  // A language that sets no spaces has whole sentences for words.
  const name = [...words.slice(0, 4).join('-')].slice(0, LONGEST_NAME).join('').replace(/-$/, '')
  return `.marlo/loops/${name || 'loop'}/NOW.md`
}

/** The path as seen from the working directory, or why it cannot be the state file. */
export function checkLoopStateFile(path: string, workingDir: string): string | 'outside' | 'empty' {
  let inside = path.trim()
  if (inside.startsWith('/')) {
    const root = workingDir.replace(/\/+$/, '')
    if (!root || !`${inside}/`.startsWith(`${root}/`)) return 'outside'
    inside = inside.slice(root.length)
  }
  const kept: string[] = []
  for (const part of inside.split('/')) {
    if (part === '' || part === '.') continue
    if (part !== '..') kept.push(part)
    else if (kept.pop() === undefined) return 'outside'
  }
  const file = kept.join('/')
  // A file may be called like one of the two answers that are none.
  return file === 'outside' || file === 'empty' ? `./${file}` : file || 'empty'
}
