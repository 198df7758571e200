/** The name itself, or the first that is not taken of those that are numbered from 2. */
export function firstFree(wanted: string, isTaken: (name: string) => boolean, numbered: (count: number) => string) {
  let free = wanted
  for (let count = 2; isTaken(free); count++) free = numbered(count)
  return free
}
