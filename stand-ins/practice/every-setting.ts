import type { Share } from './share.ts'

/** The detectors, reply checks and runners that the engine lacks can be set up here, to see their screens. */
export const everySetting: Share = {
  name: 'every-setting',
  play: ({ world }) => {
    world.ignoredSettings = []
    return {}
  },
}
