import { type Stats, stat } from 'node:fs'

/** Of each file, what the system knows of it, or nothing. Without a promise for each: a run has hundreds, looked at twice a second. */
export const statsOf = (paths: readonly string[]): Promise<(Stats | undefined)[]> =>
  new Promise((done) => {
    const all: (Stats | undefined)[] = new Array(paths.length).fill(undefined)
    let waiting = paths.length
    if (waiting === 0) done(all)
    for (const [at, path] of paths.entries())
      stat(path, (error, stats) => {
        if (!error) all[at] = stats
        if (--waiting === 0) done(all)
      })
  })

export const statsOfOne = async (path: string) => (await statsOf([path]))[0]
