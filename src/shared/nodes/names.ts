import type { NodeEntry } from '../protocol/nodes.ts'

function firstFree(wanted: string, taken: Iterable<string>, numbered: (count: number) => string): string {
  const used = new Set(taken)
  let free = wanted
  for (let count = 2; used.has(free); count++) free = numbered(count)
  return free
}

/** An id for a node or strategy of this name. */
export function uniqueNodeId(name: string, idsInUse: Iterable<string>): string {
  const slug =
    name
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'node'
  return firstFree(slug, idsInUse, (count) => `${slug}-${count}`)
}

export const uniqueName = (name: string, namesInUse: Iterable<string>) =>
  firstFree(name, namesInUse, (count) => `${name} (${count})`)

/** A model's id without its owner. */
export const modelShortName = (modelId: string) => modelId.split('/').findLast(Boolean) ?? modelId

export const nodeNamesById = (nodes: readonly NodeEntry[]): Map<string, string> =>
  new Map(nodes.map(({ def }) => [def.id, def.name]))

export const nodeNameByIdOrDevice = (nodes: readonly NodeEntry[], id: string): string | null =>
  nodes.find(({ def }) => def.id === id || def.poolDevice === id)?.def.name ?? null
