import { readdirSync, statSync } from 'node:fs'
import { dirname, extname, isAbsolute, join, relative } from 'node:path'
import { readForeignFile } from '../files/guarded-read.ts'
import { expandHome, isInside } from '../folders/path-roots.ts'

/** A program by its name. */
const PROGRAM =
  /^\.(?:(?:ba|da|k|z|fi)?sh|command|[cm]?[jt]sx?|py|rb|pl|php|lua|awk|ps1|bat|cmd|scpt|applescript|jar)$/i
/** After these words a shell runs the next one, whatever that file is called. */
const RUNNER =
  /^(?:[.!]|source|exec|command|env|nohup|time|sudo|if|then|else|elif|while|until|do|(?:.*\/)?(?:(?:ba|da|k|z|fi|t?c)?sh|python[\d.]*|node|ruby|perl|php))$/

const MOST_BYTES = 2 ** 28
/** Nobody reads more. In what comes after it, no further names are looked for. */
const LONGEST_TEXT = 2 ** 20

/** What could be paths in a text, and whether a shell would run the file of that name. */
function wordsOf(text: string): Map<string, boolean> {
  const words = new Map<string, boolean>()
  // A path may hold blanks: in quotes, or after a backslash.
  for (const [, , quoted = ''] of text.matchAll(/(["'])([^"'\n]*)\1/g)) if (/\s/.test(quoted)) words.set(quoted, false)
  for (const [word] of text.matchAll(/(?:[^\s\\;&|()<>"'`]|\\.)+/g))
    if (word.includes('\\')) words.set(word.replace(/\\(.)/g, '$1'), false)
  // A path goes on after a variable, after a quote, and after what the runner fills in, such as {file}.
  const bare = text.replace(/["']|\$\{[^}\n]{0,100}\}|\$\w+|\{\w+\}/g, '')
  for (const command of bare.split(/[\n;&|(){}`]+/)) {
    let isNext = true
    for (const word of command.split(/[\s<>,[\]]+/)) {
      const isAside = /^(?:$|-|\w+=)/.test(word)
      const path = word.replace(/^[\w-]+=/, '')
      words.set(path, words.get(path) || (isNext && !isAside))
      if (!isAside) isNext &&= RUNNER.test(word)
    }
  }
  words.delete('')
  return words
}

/** A program as somebody could read it, if that is possible. */
export const readable = (program: Buffer): string | undefined =>
  program.length <= LONGEST_TEXT && !program.includes(0) ? program.toString() : undefined

function statOf(path: string) {
  try {
    return statSync(path, { throwIfNoEntry: false })
  } catch {
    // No file can have that name.
    return undefined
  }
}

/** It begins with a dot. */
export function pathFrom(dir: string, path: string): string {
  const way = relative(dir, path)
  return way.startsWith('..') ? way : `./${way}`
}

/** Tells which paths could lead to something. Most words of a text are none, and the disk is not asked for each. */
function waysFrom(): (folder: string, path: string) => string[] {
  const known = new Map<string, Set<string>>()
  // Some disks know a name in capitals too.
  const alike = (name: string) => name.normalize().toLowerCase()
  const namesIn = (folder: string) => {
    let names = known.get(folder)
    if (!names) {
      try {
        names = new Set(readdirSync(folder).map(alike))
      } catch {
        names = new Set()
      }
      known.set(folder, names)
    }
    return names
  }
  return (folder, path) => {
    const [first = ''] = path.split('/', 1)
    // One that begins with a dot or a slash may lead anywhere.
    return /^\.*$/.test(first) || namesIn(folder).has(alike(first)) ? [join(folder, path)] : []
  }
}

/**
 * The programs in a desk's folder that its commands name, and those that these name in turn: by their paths from that
 * folder on, with what they hold. A file that is only read, such as an inbox, is none of them. Nor is what a program finds
 * without a name in these texts, as `make` does.
 */
export function programsOf(commands: readonly string[], dir: string): Map<string, Buffer> {
  const found = new Map<string, Buffer>()
  const ways = waysFrom()
  let searched = 0

  function search(text: string, from: string, ending = '') {
    searched += text.length
    if (searched > LONGEST_TEXT) return
    const words = wordsOf(text)
    const placesOf = (path: string, folders: ReadonlySet<string>) => {
      const full = String(expandHome(path))
      return [
        ...[...folders].flatMap((folder) => ways(folder, path)),
        ...(isAbsolute(full) && isInside(full, dir) ? [full] : []),
      ]
    }
    // They may go to a folder first.
    const starts = new Set([dir, from])
    const folders = new Set(starts)
    for (const path of words.keys())
      for (const place of placesOf(path, starts)) if (statOf(place)?.isDirectory()) folders.add(place)

    const isShell = /^$|sh$/.test(ending)
    for (const [path, isRun] of words) {
      // Programs name others of their language without the ending.
      const module = isShell || ending === '.py' ? `${path.replaceAll('.', '/')}.py` : path + ending
      for (const place of placesOf(path, folders)) take(place, isRun && isShell)
      for (const place of placesOf(module, folders)) take(place, false)
    }
  }

  function take(path: string, isRun: boolean) {
    const name = pathFrom(dir, path)
    const info = found.has(name) ? undefined : statOf(path)
    if (!info?.isFile()) return
    const ending = extname(path)
    if (!isRun && !PROGRAM.test(ending) && (ending || !(info.mode & 0o111))) return
    const program = readForeignFile(path, MOST_BYTES)
    found.set(name, program)
    search(readable(program) ?? '', dirname(path), ending)
  }

  for (const command of commands) search(command, dir)
  return found
}
