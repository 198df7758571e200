import type { SessionConfigOption } from '../../../shared/protocol/acp.ts'
import { getEngineClient } from '../connection/engine-connection.ts'

/** Who answers in a session, as the engine then reports it. Each option is set after the one before. */
export async function setSessionModelOptions(
  sessionId: string,
  providerId: string,
  modelId?: string | null,
  thinkingEffort?: string | null,
): Promise<{ providerId?: string; modelId?: string }> {
  const client = await getEngineClient()
  const wanted = { provider: providerId, model: modelId, thinking_effort: thinkingEffort }
  let options: SessionConfigOption[] = []
  for (const [configId, value] of Object.entries(wanted)) {
    if (!value) continue
    options = (await client.setSessionConfigOption({ sessionId, configId, value })).configOptions
  }
  const current = (id: string) => {
    const value = options.findLast((option) => option.id === id && option.type === 'select')?.currentValue
    return typeof value === 'string' ? value : undefined
  }
  return { providerId: current('provider'), modelId: current('model') }
}
