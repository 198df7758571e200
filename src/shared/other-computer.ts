const hostIn = (path: string) => /^[\\/]{2}([^\\/]+)/.exec(path)?.[1]?.toLowerCase()

/** Whether a full path leads to another computer than a folder. Windows signs in there for whoever opens it. */
export function isOnOtherComputer(path: string, folder: string): boolean {
  const host = hostIn(path)
  return host !== undefined && host !== hostIn(folder)
}

/** Stands where such a file would be shown to somebody who has to decide about it. */
export const notAsked = (path: string) => `It lies on another computer, which is not asked for it: ${path}`
