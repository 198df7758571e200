import { areFoldersRead, type FoldersRead } from '../../serving/macs/mac-facts.ts'

export interface MountPick {
  modelId: string | null
  /** `stored` is from an earlier visit, `settings` the model that the engine last had. Null until there is a pick. */
  from: 'person' | 'live' | 'stored' | 'settings' | null
}

/** The pick follows what is live until the person chooses; when nothing is, it is seeded once. */
export function followedPick(pick: MountPick, liveModel: string | null, savedModel: string | null): MountPick {
  if (pick.from === 'person') return pick
  if (liveModel) return pick.from === 'live' && pick.modelId === liveModel ? pick : { modelId: liveModel, from: 'live' }
  return pick.from === null && savedModel ? { modelId: savedModel, from: 'settings' } : pick
}

/**
 * The pick, unless its model is known to be gone from every Mac. `listings` are those of the Macs in reach, and what has
 * not been listed may hold it.
 */
export const offeredModel = (
  { modelId }: MountPick,
  liveModel: string | null,
  listings: readonly Omit<FoldersRead, 'modelsError'>[],
): string | null =>
  modelId === liveModel ||
  listings.some((listing) => !areFoldersRead(listing) || listing.models?.some(({ id }) => id === modelId))
    ? modelId
    : null
