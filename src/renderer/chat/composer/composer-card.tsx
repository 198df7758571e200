import { type ComponentType, useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { useHoldsWork } from '../../app/open-chats/held-work.ts'
import { fireAppEvent, onAppEvent } from '../../engine/app-event.ts'
import type { LoopCommand } from '../../engine/loops/loop-command.ts'
import { SWARM_BUILD_MODEL, SWARM_PROVIDER } from '../../engine/providers/provider-names.ts'
import { surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import { useStore } from '../../foundation/small/use-store.ts'
import { compactCommand } from '../compaction/compaction-calls.ts'
import { useChat } from '../controller/chat-scope.ts'
import { ChatLoopContext, type LoopReply } from '../loop/chat-loop-context.ts'
import { createPublished, usePublish } from '../working/published.ts'
import { stopTurnElsewhere, useTurnElsewhere } from '../working/turn-elsewhere.ts'
import { AttachButton } from './attachments/attach-button.tsx'
import { AttachmentTiles } from './attachments/attachment-tiles.tsx'
import { createComposer, type Surroundings } from './composer.ts'
import type { ComposerCardProps } from './composer-card-props.ts'
import { type ModelTarget, useContextLimit, useContextTokens, useServedChat } from './context/context-limit.ts'
import { ContextWindowIndicator } from './context/context-window-indicator.tsx'
import { CostTracker } from './cost/cost-tracker.tsx'
import { addDropped } from './dropped-files.ts'
import { DirSwitcher } from './folder/dir-switcher.tsx'
import { LoopReplyLine } from './loop-reply.tsx'
import { runningTick, tickElsewhere } from './loop-tick.ts'
import { chatInputMessages, composerLoopMessages } from './messages.ts'
import {
  composerBanners,
  composerChips,
  composerDialogs,
  composerFooterItems,
  composerInputs,
  composerTools,
} from './places.ts'
import { MessageQueuePanel } from './queue/message-queue-panel.tsx'
import { type ComposerScope, ComposerScopeContext, NO_DICTATION } from './scope.ts'
import { SendButton } from './send-button.tsx'
import { TextBox } from './text-box.tsx'

const Place = ({ parts }: { parts: readonly ComponentType[] }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the list is the same as long as the page lives
  parts.map((Part, at) => <Part key={at} />)

const CONTROLS = 'button, a, input, textarea, video, [role="option"], [data-testid="message-queue"]'

/** The person sees what was understood before it goes. */
const SUBMIT_MS = 100

/** How many messages of each chat wait for their turn. Loops hold back their ticks meanwhile. */
export const queuedMessageCounts = createPublished<number>()

/** Where a person writes to the agent, with all that goes along and all that is good to know before sending. */
export default function ComposerCard(props: ComposerCardProps) {
  const { sessionId, chatState, droppedFiles, setDroppedFiles, queueProcessingBlocked, queueHeld } = props
  const { formatMessage } = useIntl()
  const elsewhere = useTurnElsewhere(sessionId, chatState !== 'idle')
  const isBusy = chatState !== 'idle' || elsewhere !== undefined
  const [dictation, setDictation] = useState(NO_DICTATION)
  const { reply, setReply, commandLoop, tick, tickBehind } = useLoop(chatState)
  const { target, changeTarget } = useTarget(props)
  const workingDir = props.workingDir || window.appConfig.get('MARLO_WORKING_DIR') || ''

  const surroundings: Surroundings = {
    isBusy,
    isStopping: queueProcessingBlocked,
    isHeld: queueHeld,
    files: droppedFiles,
    changeFiles: setDroppedFiles,
    prompts: props.commandHistory,
    send: props.handleSubmit,
    steer: props.onSteerQueuedMessage,
    stop: () => (elsewhere ? void stopTurnElsewhere(sessionId, elsewhere) : props.onStop()),
    commandLoop,
  }
  const latest = useRef(surroundings)
  useLayoutEffect(() => {
    latest.current = surroundings
  })
  const [composer] = useState(() => createComposer(() => latest.current))

  // biome-ignore lint/correctness/useExhaustiveDependencies: the queue looks at all of them
  useEffect(() => composer.queue.follow(), [composer, isBusy, queueProcessingBlocked, queueHeld])
  // A short turn can begin and end between two looks.
  useEffect(
    () =>
      onAppEvent('message-stream-finished', (ended) => {
        if (ended.sessionId === sessionId) composer.queue.follow()
      }),
    [composer, sessionId],
  )

  const waiting = useStore(composer.queue, ({ entries }) => entries.length)
  usePublish(queuedMessageCounts, sessionId, waiting || undefined)
  useHoldsWork(sessionId, 'queue', waiting > 0)
  useHoldsWork(sessionId, 'attachments', droppedFiles.length > 0)
  useHoldsWork(
    sessionId,
    'draft',
    useStore(composer.draft, ({ text }) => text.trim() !== ''),
  )

  const { initialValue, initialPrompt, recipeAccepted, inputRef } = props
  useEffect(() => {
    if (initialValue) composer.put(initialValue)
  }, [composer, initialValue])
  useEffect(() => {
    const { text, isTyped } = composer.draft.get()
    if (!recipeAccepted || !initialPrompt || text || isTyped) return
    composer.put(initialPrompt)
    inputRef.current?.focus()
  }, [composer, recipeAccepted, initialPrompt, inputRef])

  const scope: ComposerScope = {
    composer,
    inputRef,
    isBusy,
    elsewhere,
    isStopping: queueProcessingBlocked,
    files: droppedFiles,
    changeFiles: setDroppedFiles,
    stop: surroundings.stop,
    target,
    changeTarget,
    workingDir,
    tick,
    dictation,
    setDictation,
    takeDictation: (transcription) => {
      if (composer.dictate(transcription)) setTimeout(composer.submit, SUBMIT_MS)
      else inputRef.current?.focus()
    },
  }

  const placeholder =
    tick !== undefined
      ? formatMessage(composerLoopMessages.placeholderTickRunning, { n: String(tick) })
      : tickBehind !== undefined
        ? formatMessage(composerLoopMessages.placeholderTickElsewhere, { n: String(tickBehind) })
        : formatMessage(chatInputMessages.placeholder)
  const kind = isBuild(target) ? 'composer-build' : 'composer-agent'
  return (
    <ComposerScopeContext value={scope}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it leads to the text box */}
      <section
        data-drop-zone="true"
        data-tour={props.sessionLoaded && target.provider ? `composer ${kind}` : 'composer'}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          const { files } = event.dataTransfer
          // The text box takes a dragged text by itself.
          if (files.length === 0 && event.target === inputRef.current) return
          event.preventDefault()
          addDropped(files, setDroppedFiles)
        }}
        onClick={({ target, currentTarget }) => {
          // What opens from within the card belongs to it, but lies elsewhere.
          const isBlank = currentTarget.contains(target as Node) && !(target as Element).closest(CONTROLS)
          if (isBlank) inputRef.current?.focus()
        }}
        className={cn('relative flex flex-col pt-2.5', surfaces.overlay, 'rounded-[14px] border-qv-border-strong')}
      >
        <Place parts={composerBanners} />
        <MessageQueuePanel />
        {reply && <LoopReplyLine {...reply} close={() => setReply(undefined)} />}
        <TextBox placeholder={placeholder} />
        <AttachmentTiles />
        <Footer {...props} workingDir={workingDir} target={target} isBusy={isBusy} />
      </section>
      <Place parts={composerDialogs} />
    </ComposerScopeContext>
  )
}

/** Whether the chat hands its work to the person's machines as a build. */
const isBuild = ({ model = '', provider }: ModelTarget) =>
  provider === SWARM_PROVIDER && (model === SWARM_BUILD_MODEL || model.startsWith(`${SWARM_BUILD_MODEL}:strategy:`))

/** The chat's model, or the one that was chosen in its place and that the engine has not stored yet. */
function useTarget({ sessionModel, sessionProvider }: ComposerCardProps) {
  const { currentModel, currentProvider } = useModelAndProvider()
  const model = sessionModel || currentModel || undefined
  const provider = sessionProvider || currentProvider || undefined
  const [chosen, changeTarget] = useState<ModelTarget>()
  if (chosen && chosen.model === model && chosen.provider === provider) changeTarget(undefined)
  const target = useMemo(() => chosen ?? { model, provider }, [chosen, model, provider])
  return { target, changeTarget }
}

/** What the chat's loop is doing, and the way to speak with it while a turn runs. */
function useLoop(chatState: ComposerCardProps['chatState']) {
  const { formatMessage } = useIntl()
  const loop = useContext(ChatLoopContext)
  const tick = useChat((chat) => runningTick(chat.messages, chat.chatState))
  const [seenTick, setSeenTick] = useState(tick)
  if (tick !== undefined && tick !== seenTick) setSeenTick(tick)
  const [reply, setReply] = useState<LoopReply>()

  const commandLoop =
    loop &&
    ((command: LoopCommand) => {
      setReply(undefined)
      const failed = (error: unknown): LoopReply => ({
        text: formatMessage(composerLoopMessages.failed, { error: errorText(error) }),
        refused: true,
      })
      void loop
        .command(command)
        .catch(failed)
        .then((answer) => {
          setReply(answer)
          loop.reload()
        })
    })
  return {
    reply,
    setReply,
    commandLoop: commandLoop ?? undefined,
    tick,
    tickBehind: tickElsewhere(loop?.loop, chatState, seenTick),
  }
}

/** What is seen only while the card is wide enough for it. */
const wide = 'hidden @min-[480px]:contents'

function Footer(props: ComposerCardProps & { workingDir: string; target: ModelTarget; isBusy: boolean }) {
  const { sessionId, chatState, totalTokens, target, isBusy, handleSubmit } = props
  const served = useServedChat(sessionId)
  const limit = useContextLimit(sessionId, target)
  const tokens = useContextTokens(sessionId, totalTokens)
  const compact = () => {
    fireAppEvent('hide-alert-popover')
    handleSubmit({ msg: compactCommand(), images: [] })
  }
  return (
    <footer className="@container flex items-center gap-1 px-2.5 pt-1.5 pb-2.5">
      <Place parts={composerChips} />
      <span className={wide}>
        <Place parts={composerFooterItems} />
        <DirSwitcher workingDir={props.workingDir} onWorkingDirChange={props.onWorkingDirChange} />
      </span>
      <span className="flex-1" />
      <span className={wide}>
        <CostTracker
          inputTokens={props.accumulatedInputTokens}
          outputTokens={props.accumulatedOutputTokens}
          accumulatedCost={props.accumulatedCost}
          {...target}
        />
        {chatState !== 'loadingConversation' && (
          <ContextWindowIndicator
            tokens={tokens}
            limit={limit}
            liveTokens={served?.completionTokens}
            isWindowUnknown={served?.contextWindow === 'unknown'}
            compact={totalTokens && !isBusy ? compact : undefined}
          />
        )}
        <Place parts={composerTools} />
        <AttachButton />
      </span>
      <Place parts={composerInputs} />
      <SendButton />
    </footer>
  )
}
