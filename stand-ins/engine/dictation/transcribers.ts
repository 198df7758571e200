import { formatOf } from '../models/endpoint.ts'
import { key } from '../world/known-providers.ts'
import { customKey, listProviders, type Provider, storedValue } from '../world/providers.ts'
import type { World } from '../world/world.ts'

/** A provider that is asked at `/audio/transcriptions`. */
export interface Transcriber {
  provider: Provider
  defaultModel: string
  /** Holds the model that is asked in the place of the usual one. */
  modelConfigKey: string
  /** The secret of one that is no provider of chats, and so has its key for dictation alone. */
  configKey?: string
}

const GROQ_KEY = 'GROQ_API_KEY'
const GROQ: Transcriber = {
  provider: {
    id: 'groq',
    name: 'Groq',
    description: 'Speech models served by Groq',
    keys: [key(GROQ_KEY), key('GROQ_HOST', { secret: false, required: false })],
    api: { format: 'openai', url: 'https://api.groq.com/openai/v1', docs: 'https://console.groq.com/docs' },
  },
  defaultModel: 'whisper-large-v3-turbo',
  modelConfigKey: 'GROQ_TRANSCRIPTION_MODEL',
  configKey: GROQ_KEY,
}

const withItsOwnSettings = (provider: Provider): Transcriber => ({
  provider,
  defaultModel: 'whisper-1',
  modelConfigKey: customKey(provider.id).replace(/API_KEY$/, 'TRANSCRIPTION_MODEL'),
})

/** OpenAI, Groq, and each endpoint of OpenAI's kind that the person added. */
export function listTranscribers(world: World): Transcriber[] {
  const providers = listProviders(world)
  const openai = providers.filter(({ id }) => id === 'openai')
  const added = providers.filter(({ custom }) => custom && formatOf(custom) === 'openai')
  return [...openai.map(withItsOwnSettings), GROQ, ...added.map(withItsOwnSettings)]
}

export const chosenModelOf = (world: World, { modelConfigKey }: Transcriber) =>
  storedValue(world, { name: modelConfigKey, secret: false })?.trim() || undefined
