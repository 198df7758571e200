import { METHOD_NOT_FOUND } from '../../../shared/protocol/json-rpc.ts'
import { isAnswering } from '../chat/chat-phase.ts'
import { chatSessionReader, chatSessionStore, chatSessionWriter } from '../chat/chat-session-store.ts'
import { engineWhenReached } from '../connection/engine-connection.ts'
import { ConnectionClosedError, EngineError } from '../connection/json-rpc-connection.ts'
import { isTurnOverError } from '../engine-error.ts'
import { tellAgain } from './catch-up.ts'
import { isBehind } from './chats-behind.ts'

/** The engine had the prompt, and ended the turn before its time. */
export class TurnBrokenOffError extends Error {}

/**
 * A prompt whose request ended with the connection is still being answered: computers sleep, and networks fail. Finds
 * its turn again, and settles when that has ended. Fails with any other `error`, and when the engine never had it.
 */
export async function followLostTurn(sessionId: string, attemptId: string, error: unknown): Promise<unknown> {
  if (!(error instanceof ConnectionClosedError)) throw error
  const current = () => chatSessionReader.getSnapshot(sessionId)
  let runId = current()?.activeRunId
  for (;;) {
    chatSessionWriter.loseTurn(sessionId, attemptId)
    const client = await engineWhenReached().catch(() => {
      throw error
    })
    const untilOver = () => client.marlo.sessionTurnFollow_unstable({ sessionId, runId: runId ?? '' })
    // At once: `catchUp` waits for chats that are busy, and this one would be until its turn has ended.
    if (isAnswering(current()) && isBehind(sessionId)) await tellAgain(sessionId).catch(() => {})
    if (!chatSessionWriter.isCurrentPromptAttempt(sessionId, attemptId)) {
      // It was stopped, and the engine may not have heard of that.
      await client.cancel({ sessionId })
      return untilOver().catch(() => {})
    }
    if (client.signal.aborted) continue
    runId ??= current()?.activeRunId
    if (!runId && !hasAnswer(sessionId)) throw error

    chatSessionWriter.regainTurn(sessionId, attemptId)
    try {
      return await untilOver()
    } catch (failure) {
      if (failure instanceof ConnectionClosedError) continue
      const isUnknown = failure instanceof EngineError && failure.code === METHOD_NOT_FOUND
      if (!isUnknown && !isTurnOverError(failure)) throw failure
      if (!isUnknown && !isCutOff(sessionId)) return
      // An engine that cannot be asked for the end may tell of it all the same.
      if (isUnknown && current()?.activeRunId) {
        await untilQuiet(sessionId, client.signal)
        if (client.signal.aborted) continue
        return
      }
      chatSessionWriter.markCutOff(sessionId)
      throw new TurnBrokenOffError('The connection to the engine was lost, and the answer ended with it.')
    }
  }
}

const untilQuiet = (sessionId: string, gone: AbortSignal) =>
  new Promise<void>((resolve) => {
    const end = () => {
      unsubscribe()
      gone.removeEventListener('abort', end)
      resolve()
    }
    const unsubscribe = chatSessionStore.subscribe(sessionId, ({ activeRunId }) => activeRunId === null && end())
    gone.addEventListener('abort', end)
  })

const newestOf = (sessionId: string) =>
  chatSessionReader.getSnapshot(sessionId)?.messages.findLast(({ metadata }) => metadata.vevevVisible)

/** A prompt that the engine never had stands last. */
const hasAnswer = (sessionId: string) => newestOf(sessionId)?.role === 'assistant'
const isCutOff = (sessionId: string) => newestOf(sessionId)?.metadata.cutOff === true
