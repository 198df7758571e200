import { type Stats, stat } from 'node:fs'
import { readForeignText } from '../../files/guarded-read.ts'

/**
 * Of each file, what the system knows of it, or nothing. What only stands in a file's place is none: a pipe would keep
 * its reader waiting, and a device never ends. Without a promise for each: a run has hundreds, looked at twice a second.
 */
export const statsOf = (paths: readonly string[]): Promise<(Stats | undefined)[]> =>
  new Promise((done) => {
    const all: (Stats | undefined)[] = new Array(paths.length).fill(undefined)
    let waiting = paths.length
    if (waiting === 0) done(all)
    for (const [at, path] of paths.entries())
      stat(path, (error, stats) => {
        if (!error && stats.isFile()) all[at] = stats
        if (--waiting === 0) done(all)
      })
  })

export const statsOfOne = async (path: string) => (await statsOf([path]))[0]

/** The text of a small file, empty when there is none to be read. */
export const textOfFile = (path: string): Promise<string> => readForeignText(path).catch(() => '')
