import { getEngineClient } from '../connection/engine-connection.ts'
import { notifyChangeAfter } from '../reads/reads.ts'

/** The model for new chats. */
export async function readDefaultModel(): Promise<{ providerId: string | null; modelId: string | null }> {
  const { marlo } = await getEngineClient()
  const { providerId = null, modelId = null } = await marlo.defaultsRead_unstable()
  return { providerId, modelId }
}

export async function saveDefaultModel(providerId: string, modelId?: string | null): Promise<void> {
  const { marlo } = await getEngineClient()
  await marlo.defaultsSave_unstable({ providerId, modelId: modelId ?? null })
}

export async function clearDefaultModel(): Promise<void> {
  const { marlo } = await getEngineClient()
  await marlo.defaultsClear_unstable()
}

const THINKING_EFFORT = 'marloThinkingEffort'

export async function readThinkingEffort(): Promise<string | null> {
  const { marlo } = await getEngineClient()
  const { values } = await marlo.preferencesRead_unstable({ keys: [THINKING_EFFORT] })
  const value = values.find(({ key }) => key === THINKING_EFFORT)?.value
  return typeof value === 'string' ? value : null
}

export async function saveThinkingEffort(effort: string): Promise<void> {
  const { marlo } = await getEngineClient()
  await notifyChangeAfter(
    'thinking-effort',
    marlo.preferencesSave_unstable({ values: [{ key: THINKING_EFFORT, value: effort }] }),
  )
}
