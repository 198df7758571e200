/** A title as the name of a file or of an entry: "Read the news!" gives read-the-news. */
export const nameOfTitle = (title: string, otherwise: string): string =>
  title
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '') || otherwise

/** The name itself, or the first of `name-2`, `name-3` … that is not taken. */
export function freeName(name: string, isTaken: (name: string) => boolean, joint = '-'): string {
  let free = name
  for (let n = 2; isTaken(free); n++) free = `${name}${joint}${n}`
  return free
}
