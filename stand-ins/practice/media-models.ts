import type { Share } from './share.ts'

/** The models behind the practice model's pictures and voices. */
export const mediaModels: Share = {
  name: 'media-models',
  play: ({ world }) => {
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
    }
  },
}
