import { useEffect } from 'react'
import { chatSessionReader } from '../../engine/chat/chat-session-store.ts'
import { hasGoneOnSince } from '../../foundation/navigation/gone-on.ts'
import { bringBackWork } from '../kept-by-chat.ts'
import { drafts, EMPTY_DRAFT } from './draft.ts'
import { attachedFiles, type DroppedFiles } from './dropped-files.ts'

/** Stands for the new chat that the person opens next. What waits for it outlives the window, as in any chat. */
const NEXT = 'next-new-chat'

/** For what was written in a chat that is gone. Each text is a paragraph, and so is what the person types below them. */
export function keepForNextChat(texts: readonly string[], files: DroppedFiles) {
  const paragraphs = texts.filter((text) => text.trim()).map((text) => `${text}\n\n`)
  if (paragraphs.length > 0)
    drafts.set(NEXT, { ...EMPTY_DRAFT, text: [drafts.get(NEXT).text, ...paragraphs].join(''), isTyped: true })
  const read = files.filter(({ isLoading }) => !isLoading)
  if (read.length > 0) attachedFiles.set(NEXT, [...attachedFiles.get(NEXT), ...read])
}

const isEmpty = (sessionId: string) => !drafts.get(sessionId).text && attachedFiles.get(sessionId).length === 0

export const isKeptForNextChat = () => !isEmpty(NEXT)

const isNew = (sessionId: string) => {
  const { session, messages = [] } = chatSessionReader.getSnapshot(sessionId) ?? {}
  return session?.message_count === 0 && !session.recipe && messages.length === 0
}

/**
 * Gives what waits to the box of a new chat that the person sees. What stands there already, or is being typed, comes
 * first.
 */
export function useTextOfDeletedChats(sessionId: string, isSeen: boolean) {
  useEffect(() => {
    if (!isSeen) return
    const seenAt = performance.now()
    let isOver = false
    let stop = () => {}
    const take = () => {
      if (isOver || isEmpty(NEXT) || !isEmpty(sessionId) || !isNew(sessionId) || hasGoneOnSince(seenAt)) return
      drafts.set(sessionId, drafts.get(NEXT))
      attachedFiles.set(sessionId, attachedFiles.get(NEXT))
      drafts.set(NEXT, EMPTY_DRAFT)
      attachedFiles.set(NEXT, [])
    }
    // What a page leaves that is still going comes a little later, and its text before its files.
    const takeSoon = () => queueMicrotask(take)
    void bringBackWork(sessionId).then(() => {
      if (isOver || !isNew(sessionId)) return
      stop = drafts.subscribe(takeSoon)
      takeSoon()
      void bringBackWork(NEXT)
    })
    return () => {
      isOver = true
      stop()
    }
  }, [sessionId, isSeen])
}
