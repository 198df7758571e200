/**
 * Joins names without an "and", because more may follow or the list is in brackets. Uses the separator from the start
 * of a regular list, because `Intl`'s lists of units have an "and" or no separator at all in many languages.
 */
export function joinWithCommas({ locale }: { locale: string }, names: readonly string[]): string {
  const [, comma] = new Intl.ListFormat(locale).formatToParts(['1', '2', '3', '4'])
  return names.join(comma?.value)
}
