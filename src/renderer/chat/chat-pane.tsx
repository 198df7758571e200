import { type ComponentType, useEffect, useMemo, useRef, useState } from 'react'
import { fireAppEvent, onAppEvent } from '../engine/app-event.ts'
import { sessionActions } from '../engine/sessions/session-actions.ts'
import { PageLayout } from '../foundation/kit/page-layout.tsx'
import { ScrollArea, type ScrollAreaHandle } from '../foundation/kit/scroll-area.tsx'
import { useStore } from '../foundation/small/use-store.ts'
import type { ChatPaneProps } from './chat-pane-props.ts'
import { useDroppedFiles } from './composer/dropped-files.ts'
import { ChatComposer } from './composer-slot.tsx'
import { createChatController, type SubmitPayload } from './controller/chat-controller.ts'
import { type ChatScope, ChatScopeContext } from './controller/chat-scope.ts'
import { MessageList } from './conversation/message-list.tsx'
import { dialogs, openings, rails, rowsUnderList, topDock, trays } from './places.ts'

const Place = ({ parts }: { parts: readonly ComponentType[] }) =>
  parts.map((Part) => <Part key={Part.displayName ?? Part.name} />)

/** An answer that nobody watches is looked at less often. */
const SEEN_PAUSE_MS = 16
const HIDDEN_PAUSE_MS = 400

export default function ChatPane(props: ChatPaneProps) {
  const { sessionId, isActiveSession, initialMessage, noAutoSubmit } = props
  const scrollArea = useRef<ScrollAreaHandle>(null)
  const isSeen = useRef(isActiveSession)
  isSeen.current = isActiveSession
  const [controller] = useState(() =>
    createChatController(sessionId, {}, () => (isSeen.current ? SEEN_PAUSE_MS : HIDDEN_PAUSE_MS)),
  )

  const scope = useMemo((): ChatScope => {
    const send = (payload: SubmitPayload) => {
      scrollArea.current?.scrollToBottom()
      return controller.get().handleSubmit(payload)
    }
    const append: ChatScope['append'] = (msg, options) => send({ msg, images: [], ...options })
    return { sessionId, isActiveSession, controller, send, append }
  }, [sessionId, isActiveSession, controller])

  useEffect(() => void sessionActions.loadSession(sessionId), [sessionId])

  const isLoaded = useStore(controller, ({ session }) => session !== undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: an initial message is sent once
  useEffect(() => {
    if (!isLoaded || !initialMessage || noAutoSubmit) return
    fireAppEvent('clear-initial-message', { sessionId })
    scope.send(initialMessage)
  }, [isLoaded, initialMessage, noAutoSubmit])

  useEffect(() => onAppEvent('scroll-chat-to-bottom', () => void scrollArea.current?.scrollToBottom()), [])

  const { handleDrop, handleDragOver, ...dropped } = useDroppedFiles()
  return (
    <ChatScopeContext value={scope}>
      <PageLayout removeTopPadding>
        <div className="flex min-h-0 flex-1 flex-col pt-12" data-testid="conversation-pane">
          <ScrollArea
            ref={scrollArea}
            autoScroll
            className="min-h-0 flex-1"
            data-drop-zone="true"
            onDrop={handleDrop}
            onDragOver={handleDragOver}
          >
            <Place parts={topDock} />
            <Place parts={openings} />
            <MessageList />
            <Place parts={rowsUnderList} />
          </ScrollArea>
          <Place parts={rails} />
          <Place parts={trays} />
          <ChatComposer {...dropped} initialValue={noAutoSubmit ? (initialMessage?.msg ?? '') : ''} />
        </div>
      </PageLayout>
      <Place parts={dialogs} />
    </ChatScopeContext>
  )
}
