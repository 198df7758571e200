import type { ProviderEntry } from '../engine-client/providers/provider-entry.ts'

/** Returns a comparison that sorts providers by name, with “Gateway 9” before “Gateway 10”. */
export function createDisplayNameComparator(locale: string) {
  const { compare } = new Intl.Collator(locale, { numeric: true })
  const nameOf = ({ name, metadata }: ProviderEntry) => metadata?.display_name ?? name
  return (a: ProviderEntry, b: ProviderEntry) => compare(nameOf(a), nameOf(b))
}
