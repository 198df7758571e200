/** Of any system: where a page cannot ask its own. */
export const isAbsolutePath = (path: string) => /^([/\\]|[a-z]:)/i.test(path)
