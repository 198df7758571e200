import { groupDigits } from './group-digits.ts'

/** "1 lane", "3 lanes", "? lanes". The texts of a run are English. */
export const plural = (count: number | null, noun: string, ending = 's') =>
  `${count ?? '?'} ${noun}${count === 1 ? '' : ending}`

/** "12,345", and "?" for a count that is not known. */
export const grouped = (count: number | null) => (count === null ? '?' : groupDigits(count))
