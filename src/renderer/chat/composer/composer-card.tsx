import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { onAppEvent } from '../../engine/app-event.ts'
import { chatSessionReader } from '../../engine/chat/chat-session-store.ts'
import { surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { Place } from '../../foundation/places/place.tsx'
import { useStore } from '../../stores/use-store.ts'
import { useChatScope } from '../controller/chat-scope.ts'
import { useHoldsWork } from '../held-work.ts'
import { composerBanners, composerDialogs } from '../places.ts'
import { createPublished, usePublish } from '../working/published.ts'
import { stopTurnElsewhere, useTurnElsewhere } from '../working/turn-elsewhere.ts'
import { AttachmentTiles } from './attachments/attachment-tiles.tsx'
import { createComposer, type Surroundings } from './composer.ts'
import type { ComposerCardProps } from './composer-card-props.ts'
import { ComposerFooter } from './composer-footer.tsx'
import { addDropped, useFilesAbove } from './dropped-files.ts'
import { insertText } from './insert-text.ts'
import { LoopReplyLine } from './loop-reply.tsx'
import { chatInputMessages, composerLoopMessages } from './messages.ts'
import { MessageQueuePanel } from './queue/message-queue-panel.tsx'
import { type ComposerScope, ComposerScopeContext, NO_DICTATION } from './scope.ts'
import { isBuild, useTarget } from './target.ts'
import { TextBox } from './text-box.tsx'
import { useChatLoop } from './use-chat-loop.ts'

/** The person sees what was understood before it goes. */
const SUBMIT_MS = 100

/** How many messages of each chat wait for their turn. Loops hold back their ticks meanwhile. */
export const queuedMessageCounts = createPublished<number>()

/** What was written in cards that had to go, such as that of a chat that could not be opened. */
const leftBehind = new Map<string, string>()

/** Where a person writes to the agent, with all that goes along and all that is good to know before sending. */
export default function ComposerCard(props: ComposerCardProps) {
  const { sessionId, chatState, droppedFiles, setDroppedFiles, queueProcessingBlocked, queueHeld } = props
  const { formatMessage } = useIntl()
  const isInvited = useFilesAbove(useChatScope().isActiveSession)
  const elsewhere = useTurnElsewhere(sessionId, chatState !== 'idle')
  const isBusy = chatState !== 'idle' || elsewhere !== undefined
  const [dictation, setDictation] = useState(NO_DICTATION)
  const { reply, setReply, commandLoop, tick, tickBehind } = useChatLoop(chatState)
  const { target, changeTarget } = useTarget(props)
  const workingDir = props.workingDir || window.appConfig.get('MARLO_WORKING_DIR') || ''

  const surroundings: Surroundings = {
    isBusy,
    isStopping: queueProcessingBlocked,
    isHeld: queueHeld,
    hasFailed: () => chatSessionReader.getSnapshot(sessionId)?.submitError !== undefined,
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
    const text = leftBehind.get(sessionId)
    if (text) composer.put(text)
    leftBehind.delete(sessionId)
    return () => {
      const texts = [...composer.queue.get().entries.map(({ content }) => content), composer.draft.get().text]
      const written = texts.filter((each) => each.trim()).join('\n\n')
      if (written) leftBehind.set(sessionId, written)
    }
  }, [composer, sessionId])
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
      {/* biome-ignore lint/a11y/noStaticElementInteractions: things can be let go anywhere on it */}
      <section
        data-drop-zone="true"
        data-tour={props.sessionLoaded && target.provider ? `composer ${kind}` : 'composer'}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          event.preventDefault()
          const { dataTransfer } = event
          const text = dataTransfer.getData('text/plain')
          if (dataTransfer.files.length > 0) addDropped(dataTransfer.files, setDroppedFiles)
          else if (text && inputRef.current) insertText(inputRef.current, text)
        }}
        className={cn(
          // In a low window the queue, the text and the tiles give way, so that the buttons stay in reach.
          'relative flex min-h-0 flex-col pt-2.5',
          surfaces.overlay,
          'rounded-[14px] border-qv-border-strong',
          isInvited && 'border-qv-accent ring-2 ring-qv-accent/30',
        )}
      >
        <Place of={composerBanners} />
        <MessageQueuePanel />
        {reply && <LoopReplyLine {...reply} close={() => setReply(undefined)} />}
        <TextBox placeholder={placeholder} />
        <AttachmentTiles />
        <ComposerFooter {...props} />
      </section>
      <Place of={composerDialogs} />
    </ComposerScopeContext>
  )
}
