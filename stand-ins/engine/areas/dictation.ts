import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { refused } from '../failures.ts'

export function dictationMethods({ world }: Engine): Area {
  const keys: Record<string, string> = { openai: 'OPENAI_API_KEY', groq: 'GROQ_API_KEY' }
  const keyOf = (provider: string) => {
    const key = keys[provider]
    if (!key) throw refused(`The dictation provider “${provider}” takes no key.`)
    return key
  }

  return {
    '_marlo/unstable/dictation/config': () => {
      const clouds = Object.entries(keys).map(([id, configKey]) => [
        id,
        {
          configured: world.secrets.get(configKey) !== undefined,
          description: 'In the cloud, with your own key',
          usesProviderConfig: id === 'openai',
          settingsPath: id === 'openai' ? 'Providers › OpenAI' : null,
          configKey,
        },
      ])
      return { providers: Object.fromEntries(clouds) }
    },
    '_marlo/unstable/dictation/secret/save': ({ provider, value }) => world.secrets.set(keyOf(provider), value),
    '_marlo/unstable/dictation/secret/delete': ({ provider }) => world.secrets.set(keyOf(provider), undefined),
  }
}
