/** Nothing for a folder that cannot be listed. */
export const namesIn = (folder: string) => window.desktopBridge.listFiles(folder).catch((): string[] => [])

/** Nothing for a file that cannot be read. */
export const textOf = (path: string) =>
  window.desktopBridge.readFile(path).then(
    ({ found, file }) => (found ? file : undefined),
    () => undefined,
  )
