import type { Play } from '../engine/engine.ts'
import { notFound, refused } from '../engine/failures.ts'
import type { Share } from './share.ts'

const MODELS = [
  { id: 'tiny', label: 'Tiny', description: 'Quick, for short commands', sizeMb: 75 },
  { id: 'small', label: 'Small', description: 'A good balance', sizeMb: 466 },
]
const CLOUD_KEYS: Record<string, string> = { openai: 'OPENAI_API_KEY', groq: 'GROQ_API_KEY' }
const RECOMMENDED = 'small'
const MODEL_KEY = 'LOCAL_WHISPER_MODEL'
/** A practice download takes this long. */
const DOWNLOAD_MS = 3000

function keyOf(provider: string): string {
  const key = CLOUD_KEYS[provider]
  if (!key) throw refused(`The dictation provider “${provider}” takes no key.`)
  return key
}

const play: Play = ({ world }) => {
  const kept = world.part<{ downloaded: string[] }>('dictation', () => ({ downloaded: [] }))
  const downloads = new Map<string, { began: number; timer: NodeJS.Timeout }>()
  const find = (id: string) => {
    const model = MODELS.find((known) => known.id === id)
    if (!model) throw notFound(`There is no dictation model “${id}”.`)
    return model
  }
  const forget = (id: string) => {
    clearTimeout(downloads.get(id)?.timer)
    downloads.delete(id)
  }

  return {
    '_marlo/unstable/dictation/config': () => {
      const clouds = Object.entries(CLOUD_KEYS).map(([id, configKey]) => [
        id,
        {
          configured: world.secrets.get(configKey) !== undefined,
          description: 'In the cloud, with your own key',
          usesProviderConfig: id === 'openai',
          settingsPath: id === 'openai' ? 'Providers › OpenAI' : null,
          configKey,
        },
      ])
      const selectedModel = world.config.get(MODEL_KEY)
      const local = {
        configured: kept.value.downloaded.length > 0,
        description: 'On this computer, with a downloaded model',
        usesProviderConfig: false,
        modelConfigKey: MODEL_KEY,
        defaultModel: RECOMMENDED,
        selectedModel: typeof selectedModel === 'string' ? selectedModel : null,
        availableModels: MODELS.map(({ id, label, description }) => ({ id, label, description })),
      }
      return { providers: { local, ...Object.fromEntries(clouds) } }
    },
    '_marlo/unstable/dictation/secret/save': ({ provider, value }) => world.secrets.set(keyOf(provider), value),
    '_marlo/unstable/dictation/secret/delete': ({ provider }) => world.secrets.set(keyOf(provider), undefined),
    '_marlo/unstable/dictation/transcribe': ({ audio }) => {
      if (!audio) throw refused('The recording is empty.')
      return { text: 'This is a practice transcription.' }
    },
    '_marlo/unstable/dictation/models/list': () => ({
      models: MODELS.map((model) => ({
        ...model,
        downloaded: kept.value.downloaded.includes(model.id),
        downloadInProgress: downloads.has(model.id),
        recommended: model.id === RECOMMENDED,
      })),
    }),
    '_marlo/unstable/dictation/models/download': ({ modelId }) => {
      find(modelId)
      if (downloads.has(modelId) || kept.value.downloaded.includes(modelId)) return
      const timer = setTimeout(() => {
        downloads.delete(modelId)
        kept.value.downloaded.push(modelId)
        kept.changed()
      }, DOWNLOAD_MS)
      downloads.set(modelId, { began: Date.now(), timer })
    },
    '_marlo/unstable/dictation/models/download/progress': ({ modelId }) => {
      const totalBytes = find(modelId).sizeMb * 1_000_000
      const download = downloads.get(modelId)
      if (!download && !kept.value.downloaded.includes(modelId)) return {}
      const part = download ? Math.min(0.99, (Date.now() - download.began) / DOWNLOAD_MS) : 1
      const status = download ? 'downloading' : 'completed'
      return {
        progress: { bytesDownloaded: Math.floor(totalBytes * part), totalBytes, progressPercent: part * 100, status },
      }
    },
    '_marlo/unstable/dictation/models/cancel': ({ modelId }) => forget(modelId),
    '_marlo/unstable/dictation/models/delete': ({ modelId }) => {
      forget(modelId)
      kept.value.downloaded = kept.value.downloaded.filter((id) => id !== modelId)
      kept.changed()
    },
    '_marlo/unstable/dictation/models/select': ({ modelId }) => world.config.set(MODEL_KEY, find(modelId).id),
  }
}

/** Local models that seem to download, clouds that take a key, and one sentence for every recording. */
export const dictation: Share = { name: 'dictation', play }
