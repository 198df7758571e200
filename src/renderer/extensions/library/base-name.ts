/** The last segment of a path of any platform; the whole path when it ends in a separator. */
export const baseName = (path: string) => path.split(/[/\\]/).at(-1) || path
