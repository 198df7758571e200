import type { Share } from './share.ts'

/** Keys with which the setting up of a known provider can be tried. No model answers to them. */
export const providerKeys: Share = {
  name: 'provider-keys',
  play: ({ world }) => {
    world.playedKeys.set('practice', 'good').set('practice-wrong', 'wrong')
    return {}
  },
}
