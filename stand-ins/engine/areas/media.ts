import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { imageLibrary, voiceLibrary } from '../world/library.ts'

const page = <T>(items: T[], offset?: number | null, limit?: number | null) =>
  items.slice(offset ?? 0, limit == null ? undefined : (offset ?? 0) + limit)

export function mediaMethods({ world }: Engine): Area {
  const images = imageLibrary(world.dataFolder)
  const takes = voiceLibrary(world.dataFolder)
  const runnerSet = (key: string) => Boolean(world.config.get(key))
  return {
    '_marlo/imagegen/models': () => ({
      default_model: String(world.config.get('IMAGEGEN_DEFAULT_MODEL') ?? 'practice-hills'),
      runner_set: runnerSet('IMAGEGEN_RUNNER'),
      models: [
        {
          id: 'practice-hills',
          label: 'Practice hills',
          available: true,
          commercial_ok: true,
          licence: 'CC0',
          default_width: 480,
          default_height: 320,
          default_steps: 1,
          note: 'Draws hills, whatever you ask for.',
        },
      ],
    }),
    '_marlo/imagegen/list': ({ limit, offset, session_id }) => {
      const found = images.list().filter((image) => !session_id || image.session_id === session_id)
      return { images: page(found, offset, limit), total: found.length }
    },
    '_marlo/imagegen/delete': ({ id }) => ({ id, path: images.remove(id).path }),

    '_marlo/voicegen/models': () => ({
      default_model: 'practice-tones',
      runner_set: runnerSet('VOICEGEN_RUNNER'),
      models: [
        {
          id: 'practice-tones',
          label: 'Practice tones',
          engine: 'practice',
          available: true,
          speakers: ['Anna'],
          routes: [],
          purposes: ['smoke'],
          episode_ok: false,
          commercial_ok: true,
          licence: 'CC0',
          peak_gb: 0.1,
          note: 'Hums, whatever the line is.',
        },
      ],
    }),
    '_marlo/voicegen/list': ({ limit, offset, ...wanted }) => {
      const found = takes
        .list()
        .filter((take) =>
          (['session_id', 'episode', 'speaker', 'beat'] as const).every(
            (key) => !wanted[key] || take[key] === wanted[key],
          ),
        )
      return { takes: page(found, offset, limit), total: found.length }
    },
    '_marlo/voicegen/delete': ({ id }) => ({ id, path: takes.remove(id).path }),
  }
}
