/*
 * A lane is one model call that works on one task or planning step. Its files are named by its key, in which the
 * characters that a file name cannot hold are escaped.
 */

const ESCAPES: Record<string, string> = { '~': '~t', '/': '~s', '\\': '~b' }
const ESCAPED: Record<string, string> = { t: '~', s: '/', b: '\\', '~': '~' }

/** The name of a lane's files, without what follows the dot. */
export const laneFileName = (key: string) => key.replace(/[~/\\]/g, (letter) => ESCAPES[letter]!)

/** The key that a file name stands for. Older engines wrote "~~" for "~", and a "~" alone for "/". */
export const laneKeyOfFile = (name: string) =>
  name.replace(/~([\s\S])/g, (_all, letter: string) => ESCAPED[letter] ?? `/${letter}`)
