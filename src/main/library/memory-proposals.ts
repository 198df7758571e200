import type { MemoryEntry } from '../../shared/channels.ts'
import { isRecord } from '../../shared/is-record.ts'
import { tryParseJson } from '../../shared/parse-json.ts'

type MemoryOrigin = NonNullable<MemoryEntry['origin']>

export const memoryKey = (scope: MemoryEntry['scope'], category: string, text: string) =>
  [scope === 'global' ? 'g' : 'l', category, text.replace(/^[\r\n]+|[\r\n]+$/g, '')].join('\0')

const parseList = (json: string): unknown[] | undefined => {
  const value = tryParseJson(json)
  return Array.isArray(value) ? value : undefined
}

/**
 * Finds out where saved memories come from, by the memory's key. If several proposals match a memory, the earliest one
 * counts.
 */
export function indexMemoryProposals(files: { key: string; json: string }[]): {
  origins: Map<string, MemoryOrigin>
  unreadable: string[]
} {
  const origins = new Map<string, MemoryOrigin>()
  const unreadable: string[] = []
  for (const { key, json } of files) {
    const proposals = parseList(json)
    if (!proposals) unreadable.push(key)
    for (const proposal of proposals ?? []) {
      if (!isRecord(proposal) || proposal.state !== 'saved') continue
      const { text, category, created_at, why, polarity, is_global } = proposal
      if (typeof text !== 'string' || typeof category !== 'string') continue
      const memory = memoryKey(is_global === true ? 'global' : 'local', category, text)
      const proposedAt = typeof created_at === 'number' ? created_at : 0
      const known = origins.get(memory)
      if (known && known.proposedAt <= proposedAt) continue
      const origin: MemoryOrigin = { key, proposedAt, why: typeof why === 'string' ? why.trim() : '' }
      if (polarity === 'positive' || polarity === 'negative') origin.polarity = polarity
      origins.set(memory, origin)
    }
  }
  return { origins, unreadable }
}
