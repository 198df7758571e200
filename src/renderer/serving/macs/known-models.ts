import type { MacsContextValue } from './create-macs.ts'

/** The models on any Mac or on their way to one, in the order of their names. */
export function matrixModelIds({ macs, facts, downloads, copies }: MacsContextValue): string[] {
  const ids = new Set([
    ...macs.flatMap(({ key }) => facts.get(key)?.models?.map(({ id }) => id) ?? []),
    ...macs.flatMap(({ key }) => [...(downloads.get(key)?.keys() ?? [])]),
    ...[...copies.values()].map(({ modelId }) => modelId),
  ])
  return [...ids].sort((a, b) => a.localeCompare(b))
}

/** Null as long as nothing at all is known. */
export function countKnownModels(known: MacsContextValue): number | null {
  const count = matrixModelIds(known).length
  return count > 0 || known.macs.some(({ key }) => known.facts.get(key)?.models) ? count : null
}
