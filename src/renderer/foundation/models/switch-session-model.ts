import { fireAppEvent } from '../../engine-client/app-event.ts'
import { chatSessionReader, chatSessionWriter } from '../../engine-client/chat/chat-session-store.ts'
import { type SessionModel, setSessionModelOptions } from '../../engine-client/sessions/session-model.ts'

/** Updates every view of a session with its current provider and model. */
export function applySessionModelMetadata(
  sessionId: string,
  providerId: string | null | undefined,
  modelId: string | null | undefined,
): void {
  const session = chatSessionReader.getSnapshot(sessionId)?.session
  if (!session || (!providerId && !modelId)) return
  chatSessionWriter.setSessionMetadata(sessionId, {
    ...session,
    ...(providerId && { provider_name: providerId }),
    ...(modelId && { model_config: { ...session.model_config, model_name: modelId } }),
  })
}

/**
 * Switches a session to another model. The engine sets the provider, the model and the effort one after another. If a
 * later step fails, the session returns to its previous provider and model.
 */
export async function switchSessionModel(
  sessionId: string,
  provider: string,
  model?: string | null,
  thinkingEffort?: string | null,
): Promise<SessionModel> {
  const before = chatSessionReader.getSnapshot(sessionId)?.session
  let last: SessionModel | undefined
  const storePartialResult = (answer: SessionModel) => {
    last = answer
  }
  try {
    return await setSessionModelOptions(sessionId, provider, model, thinkingEffort, storePartialResult)
  } catch (error) {
    if (last && before?.provider_name)
      await setSessionModelOptions(
        sessionId,
        before.provider_name,
        before.model_config?.model_name,
        null,
        storePartialResult,
      ).catch((again) => console.error('Failed to switch the session back to its previous model:', again))
    throw error
  } finally {
    if (last) {
      applySessionModelMetadata(sessionId, last.providerId, last.modelId)
      fireAppEvent('session-model-changed', { sessionId, ...last })
    }
  }
}
