import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { useLocation } from 'react-router'
import { updateSessionWorkingDir } from '../engine/sessions/session-calls.ts'
import { cn } from '../foundation/look/cn.ts'
import { useModelAndProvider } from '../foundation/models/model-and-provider.tsx'
import ComposerCard from './composer/composer-card.tsx'
import type { ComposerCardProps } from './composer/composer-card-props.ts'
import { useChat, useChatList, useChatScope } from './controller/chat-scope.ts'
import { gutterClass } from './conversation/column.ts'
import { digestOf } from './conversation/message-digest.ts'
import { substituteRecipeParameters } from './recipe/recipe-texts.ts'
import { hasHeldAnswers, useNeedsYouAnswers } from './trays/answer-queue.ts'

const FOCUS_MS = 100

interface ComposerSlotProps extends Pick<ComposerCardProps, 'droppedFiles' | 'setDroppedFiles'> {
  /** The message with which the chat was opened, when it is not to be sent by itself. */
  waitingText: string
  /** The prompt of the chat's recipe may go into the box. */
  offersRecipePrompt: boolean
}

/** Takes from the chat what the composer is told of it. */
export function ComposerSlot({ waitingText, offersRecipePrompt, ...dropped }: ComposerSlotProps) {
  const { sessionId, isActiveSession, controller, send } = useChatScope()
  const chatState = useChat((chat) => chat.chatState)
  const session = useChat((chat) => chat.session)
  const tokenState = useChat((chat) => chat.tokenState)
  const isBlocked = useChat((chat) => chat.queueProcessingBlocked)
  const prompts = useChatList((chat) => chat.messages.filter((message) => digestOf(message).prompt))
  /** What the person has written, the newest first. */
  const commandHistory = useMemo(
    () => prompts.flatMap((message) => digestOf(message).prompt?.text.trim() || []).reverse(),
    [prompts],
  )
  const queueHeld = hasHeldAnswers(useNeedsYouAnswers(sessionId))
  const { stopStreaming, onSteerQueuedMessage, updateSession } = controller.get()
  const { state } = useLocation()
  const provider = session?.provider_name

  const { migrateLegacySessionProvider } = useModelAndProvider()
  const migrate = useEffectEvent((known: string) => void migrateLegacySessionProvider(sessionId, known))
  useEffect(() => {
    if (provider) migrate(provider)
  }, [provider])

  const inputRef = useRef<HTMLTextAreaElement>(null)
  const isLoading = chatState === 'loadingConversation'
  useEffect(() => {
    if (!isActiveSession || isLoading) return
    const timer = setTimeout(() => {
      // Whoever types in another field of the chat by now, such as that for finding text, goes on there.
      const isTyping = document.activeElement?.matches('[data-session-id] :is(input, textarea)')
      if (!isTyping) inputRef.current?.focus()
    }, FOCUS_MS)
    return () => clearTimeout(timer)
  }, [isActiveSession, isLoading])

  const changeWorkingDir = async (path: string) => {
    if (!controller.get().session) throw new Error('Cannot update working directory before ACP session is loaded')
    await updateSessionWorkingDir(sessionId, path)
    updateSession((now) => ({ ...now, working_dir: path }))
  }

  const recipePrompt = (offersRecipePrompt && session?.recipe?.prompt) || ''
  const isStill = state?.disableAnimation === true
  return (
    <div
      data-testid="chat-input-card"
      data-chat-state={chatState}
      className={cn(
        'mx-auto flex max-h-3/4 min-h-0 w-full max-w-[856px] flex-col pb-5',
        gutterClass,
        !isStill && 'animate-qv-fade-in',
      )}
    >
      <ComposerCard
        {...dropped}
        inputRef={inputRef}
        sessionId={sessionId}
        handleSubmit={send}
        chatState={chatState}
        onStop={stopStreaming}
        onSteerQueuedMessage={onSteerQueuedMessage}
        queueProcessingBlocked={isBlocked}
        queueHeld={queueHeld}
        commandHistory={commandHistory}
        initialValue={waitingText}
        initialPrompt={substituteRecipeParameters(recipePrompt, session?.user_recipe_values ?? {})}
        recipeAccepted={offersRecipePrompt}
        totalTokens={tokenState.totalTokens}
        accumulatedInputTokens={tokenState.accumulatedInputTokens}
        accumulatedOutputTokens={tokenState.accumulatedOutputTokens}
        accumulatedCost={tokenState.accumulatedCost ?? undefined}
        sessionModel={session?.model_config?.model_name}
        sessionProvider={provider}
        sessionLoaded={session !== undefined}
        workingDir={session?.working_dir}
        onWorkingDirChange={changeWorkingDir}
      />
    </div>
  )
}
