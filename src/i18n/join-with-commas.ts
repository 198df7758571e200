/**
 * Names one after the other, without an "and": more may follow, or the list stands in brackets. A language writes its
 * own comma between the first of an ordinary list, while a list of units has an "and" or nothing at all in many.
 */
export function joinWithCommas({ locale }: { locale: string }, names: readonly string[]): string {
  const [, comma] = new Intl.ListFormat(locale).formatToParts(['1', '2', '3', '4'])
  return names.join(comma?.value)
}
