import type { FormingCall } from '../../../../../shared/swarm/lane-digest.ts'

export const formingCountSuffix = (forming: readonly FormingCall[] | undefined) =>
  forming?.length ? ` · ${forming.length} forming` : ''
