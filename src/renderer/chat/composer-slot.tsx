import { useRef } from 'react'
import { chatSessionReader } from '../engine/chat/chat-session-store.ts'
import { updateSessionWorkingDir } from '../engine/sessions/session-calls.ts'
import ComposerCard from './composer/composer-card.tsx'
import type { ComposerCardProps } from './composer/composer-card-props.ts'
import { useChat, useChatScope } from './controller/chat-scope.ts'

type ComposerSlotProps = Pick<ComposerCardProps, 'droppedFiles' | 'setDroppedFiles' | 'initialValue'>

/** Takes from the chat what the composer is told of it. */
export function ChatComposer(props: ComposerSlotProps) {
  const { sessionId, controller, send } = useChatScope()
  const inputRef = useRef<HTMLTextAreaElement>(null)
  const chatState = useChat((chat) => chat.chatState)
  const session = useChat((chat) => chat.session)
  const tokenState = useChat((chat) => chat.tokenState)
  const queueProcessingBlocked = useChat((chat) => chat.queueProcessingBlocked)
  const submitError = useChat((chat) => chat.submitError)
  const { stopStreaming, onSteerQueuedMessage, pauseQueueOnStop, updateSession } = controller.get()

  const changeWorkingDir = async (path: string) => {
    if (!chatSessionReader.getSnapshot(sessionId)?.session)
      throw new Error('Cannot update working directory before ACP session is loaded')
    await updateSessionWorkingDir(sessionId, path)
    updateSession((now) => ({ ...now, working_dir: path }))
  }

  return (
    <div className="p-qv-page" data-testid="chat-input-card" data-chat-state={chatState}>
      <ComposerCard
        {...props}
        inputRef={inputRef}
        sessionId={sessionId}
        handleSubmit={send}
        chatState={chatState}
        submitError={submitError}
        onStop={stopStreaming}
        onSteerQueuedMessage={onSteerQueuedMessage}
        pauseQueueOnStop={pauseQueueOnStop}
        queueProcessingBlocked={queueProcessingBlocked}
        queueHeld={false}
        commandHistory={[]}
        initialPrompt=""
        recipeAccepted
        totalTokens={tokenState.totalTokens}
        accumulatedInputTokens={tokenState.accumulatedInputTokens}
        accumulatedOutputTokens={tokenState.accumulatedOutputTokens}
        accumulatedCost={tokenState.accumulatedCost ?? undefined}
        sessionModel={session?.model_config?.model_name}
        sessionProvider={session?.provider_name}
        sessionLoaded={session !== undefined}
        workingDir={session?.working_dir}
        onWorkingDirChange={changeWorkingDir}
        disableAnimation={false}
      />
    </div>
  )
}
