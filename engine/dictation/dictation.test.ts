import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Heard, type Reply, startCompatibleServer } from '../compatible-server.ts'
import { startTestEngine, type TestClient, type TestEngine } from '../test-engine.ts'

const KEY = 'sk-for-speech'
const SOUND = Buffer.from([0x52, 0x49, 0x46, 0x46, 0, 0xff, 0x80])
let server: Awaited<ReturnType<typeof startCompatibleServer>>
let engine: TestEngine
let client: TestClient
let heard: Heard
let reply: Reply = { text: ' Roses. ' }

beforeAll(async () => {
  const transcribe = (given: Heard) => {
    heard = given
    return reply
  }
  server = await startCompatibleServer(() => ({ text: 'Yes.' }), { key: KEY, transcribe })
  engine = await startTestEngine()
  client = await engine.connect()
  await engine.order({ do: 'set', config: { OPENAI_HOST: server.url, GROQ_HOST: server.url } })
})
afterAll(async () => {
  await engine.stop()
  server.stop()
})

const transcribe = (provider: string) =>
  client.call('_marlo/unstable/dictation/transcribe', {
    audio: SOUND.toString('base64'),
    mimeType: 'audio/wav',
    provider,
  })
const providers = async () => (await client.call('_marlo/unstable/dictation/config', {})).providers

it('sends a recording to the default or chosen model if the provider has a key', async () => {
  expect(await providers()).toMatchObject({
    openai: { configured: false, usesProviderConfig: true },
    groq: { configured: false, usesProviderConfig: false, configKey: 'GROQ_API_KEY' },
  })
  await expect(transcribe('groq')).rejects.toMatchObject({ message: expect.stringContaining('Groq has no key') })
  await expect(transcribe('local')).rejects.toMatchObject({
    message: expect.stringContaining('Dictation provider “local” not found'),
  })

  await engine.order({ do: 'set', secrets: { OPENAI_API_KEY: KEY, GROQ_API_KEY: KEY } })
  expect(await transcribe('groq')).toEqual({ text: 'Roses.' })
  expect([heard.model, heard.file.name]).toEqual(['whisper-large-v3-turbo', 'speech.wav'])
  expect(Buffer.from(await heard.file.arrayBuffer())).toEqual(SOUND)

  await engine.order({ do: 'set', config: { [(await providers()).openai!.modelConfigKey!]: 'keen-ears' } })
  await transcribe('openai')
  expect(heard.model).toBe('keen-ears')
})

it('explains an invalid response and a rejected key, without quoting the key', async () => {
  await engine.order({ do: 'set', secrets: { OPENAI_API_KEY: KEY, GROQ_API_KEY: 'gsk-mistyped' } })
  reply = { body: '<html>Welcome</html>' }
  await expect(transcribe('openai')).rejects.toMatchObject({
    message: expect.stringContaining('instead of a transcription'),
  })
  const { message } = await transcribe('groq').catch((error) => error)
  expect(message).toContain('Groq did not accept the key (401)')
  expect(message).not.toContain('gsk-mistyped')
})
