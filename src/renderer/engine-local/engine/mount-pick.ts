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
