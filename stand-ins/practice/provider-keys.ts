import type { World } from '../engine/world/world.ts'
import type { Share } from './share.ts'

export const playKeys = ({ playedKeys }: World) => playedKeys.set('practice', 'good').set('practice-wrong', 'wrong')

/** Keys with which the setting up of a known provider can be tried. Only nodes answer to them, as the practice model. */
export const providerKeys: Share = {
  name: 'provider-keys',
  play: ({ world }) => {
    playKeys(world)
    return {}
  },
}
