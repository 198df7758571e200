import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { isTurnWaitingForEngine } from '../../serving/readiness/chat-readiness.ts'
import { prefillRowSummary } from '../../serving/stage/prompt-reading.ts'
import { usePublishServedChat } from '../composer/context/context-limit.ts'
import { useComposerScope } from '../composer/scope.ts'
import { useChatScope } from '../controller/chat-scope.ts'
import { usePublishComposerWait, usePublishTurnReading } from '../working/turn-reading.ts'
import { useServedContextWindow } from './served-context-window.ts'
import { type ChatServing, useChatServing } from './use-chat-serving.ts'

const ServingContext = createContext<ChatServing | null>(null)

/** Returns the state that the banner, the chip and the context limit all share, so that they never disagree. */
export function useComposerServing(): ChatServing {
  const serving = useContext(ServingContext)
  if (!serving) throw new Error('This must be used inside the composer')
  return serving
}

/**
 * Provides the state that `useComposerServing` returns. This is separate from the composer's scope, because the
 * engine's frequent updates must not re-render the whole card.
 */
export function ComposerServing({ children }: { children: ReactNode }) {
  const { sessionId, isActiveSession } = useChatScope()
  const { target, isBusy } = useComposerScope()
  const serving = useChatServing(target, sessionId, isBusy, isActiveSession)
  const { turnRequest } = serving.served

  const contextWindow = useServedContextWindow(target, serving, isActiveSession)
  const promptTokens = turnRequest?.promptTokens ?? undefined
  const completionTokens = turnRequest?.completionTokens ?? undefined
  const figures = useMemo(
    () => ({ contextWindow, promptTokens, completionTokens }),
    [contextWindow, promptTokens, completionTokens],
  )
  const reading = useMemo(() => turnRequest && prefillRowSummary(turnRequest), [turnRequest])
  usePublishServedChat(sessionId, figures)
  usePublishTurnReading(sessionId, reading)
  usePublishComposerWait(sessionId, isTurnWaitingForEngine(serving.served))

  return <ServingContext value={serving}>{children}</ServingContext>
}
