import { memo, use, useEffect } from 'react'
import type { ChatPaneProps } from '../../chat/chat-pane-props.ts'
import * as chatPlaces from '../../chat/places.ts'
import { useChatContext } from '../../engine/sessions/chat-context.tsx'
import { useShownChatId } from '../../foundation/navigation/use-shown-chat-id.ts'
import { loadOnce } from '../../foundation/places/load-once.ts'
import { useStore } from '../../stores/use-store.ts'
import { openChats } from './open-chats.ts'

/** With all that stands in its places: a chat that is put together before one's eyes would jump. */
const chatPane = loadOnce(async () => {
  const parts = Object.values(chatPlaces).map((place) => place.load())
  const [pane] = await Promise.all([import('../../chat/chat-pane.tsx'), ...parts])
  return pane.default
})

/** Going from chat to chat concerns the two of them, not all that are open. */
const ChatPane = memo(function ChatPane(props: ChatPaneProps) {
  // Not `lazy`, which waits once even for code that is there, and then for 300 ms.
  const Pane = use(chatPane())
  return <Pane {...props} />
})

/** Every open chat, one of which is seen. A chat that only the address names shows at once. */
export function ActiveChatStack() {
  const setChat = useChatContext()?.setChat
  if (!setChat) throw new Error('AppLayoutContent must be used within ChatProvider')
  // The first chat that one opens should not be the slow one. What fails here is told there.
  useEffect(() => {
    const idle = requestIdleCallback(() => void chatPane().catch(() => {}))
    return () => cancelIdleCallback(idle)
  }, [])
  const chats = useStore(openChats)
  const current = useShownChatId()
  const isListed = chats.some(({ sessionId }) => sessionId === current)
  const shown = current && !isListed ? [...chats, { sessionId: current }] : chats
  // In an order of their own: an element that moves within the page forgets how far it was scrolled.
  const inPlace = shown.toSorted((a, b) => (a.sessionId < b.sessionId ? -1 : 1))
  return inPlace.map((chat) => {
    const isActive = chat.sessionId === current
    return (
      <div
        key={chat.sessionId}
        data-session-id={chat.sessionId}
        className={isActive ? 'absolute inset-0' : 'hidden'}
        inert={!isActive}
      >
        <ChatPane {...chat} isActiveSession={isActive} setChat={setChat} />
      </div>
    )
  })
}
