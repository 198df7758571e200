import { type FormEvent, type KeyboardEvent, useEffect, useState } from 'react'
import { useHoldsWork } from '../app/open-chats/held-work.ts'
import { fireAppEvent } from '../engine/app-event.ts'
import { chatSessionReader } from '../engine/chat/chat-session-store.ts'
import { useChatSession } from '../engine/chat/use-chat-session.ts'
import { buildUserMessage } from '../engine/chat/user-message.ts'
import { sessionActions } from '../engine/sessions/session-actions.ts'
import { Button } from '../foundation/kit/button.tsx'
import { textareaClass } from '../foundation/look/field-classes.ts'
import type { ChatPaneProps } from './chat-pane-props.ts'

export default function ChatPane({ sessionId, initialMessage, noAutoSubmit, isActiveSession }: ChatPaneProps) {
  const chat = useChatSession(sessionId)
  const [draft, setDraft] = useState(noAutoSubmit ? (initialMessage?.msg ?? '') : '')
  useHoldsWork(sessionId, 'draft', draft !== '')

  const send = (text: string) =>
    sessionActions.submitMessage(sessionId, buildUserMessage(text), {
      getCurrentSnapshot: () => chatSessionReader.getSnapshot(sessionId),
      onFinish: () => {},
      preAppend: true,
    })

  useEffect(() => void sessionActions.loadSession(sessionId), [sessionId])

  const isLoaded = chat?.session !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: an initial message is sent once
  useEffect(() => {
    if (!isLoaded || !initialMessage || noAutoSubmit) return
    fireAppEvent('clear-initial-message', { sessionId })
    void send(initialMessage.msg)
  }, [isLoaded, initialMessage, noAutoSubmit])

  const submit = (event: FormEvent | KeyboardEvent) => {
    event.preventDefault()
    if (!draft.trim()) return
    setDraft('')
    void send(draft)
  }

  return (
    <div className="flex h-full flex-col gap-3 p-qv-page pt-12" data-testid="conversation-pane">
      <div className="min-h-0 flex-1 overflow-y-auto" data-active={isActiveSession} data-testid="messages">
        {chat?.sessionLoadError ?? chat?.submitError}
        {chat?.messages.map(({ id, role, content }) => (
          <p key={id} data-role={role} className="my-2 max-w-[70ch] whitespace-pre-wrap">
            {content.map((item) => (item.type === 'text' ? item.text : `[${item.type}]`)).join('\n')}
          </p>
        ))}
      </div>
      <form onSubmit={submit} className="flex gap-2" data-testid="chat-input-card" data-chat-state={chat?.chatState}>
        <textarea
          className={textareaClass}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && !event.shiftKey && submit(event)}
        />
        <Button type="submit" variant="primary">
          Send
        </Button>
      </form>
    </div>
  )
}
