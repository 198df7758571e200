import { errorText } from '../../../shared/error-text.ts'
import type { NoteDue } from '../../../shared/protocol/engine-calls.ts'
import type { ChatMessage, Messages } from '../../engine/chat/chat-message.ts'
import type { ChatSessionSnapshot } from '../../engine/chat/chat-session-store.ts'
import { buildUserMessage } from '../../engine/chat/user-message.ts'
import type { PromptMeta } from '../../engine/sessions/prompt.ts'
import type { sessionActions } from '../../engine/sessions/session-actions.ts'

export type DoorAnswer =
  | { kind: 'not_here' | 'duplicate' | 'busy' | 'submitted' }
  /** A refused note has left the chat again; one that failed has been answered in part, and stays. */
  | { kind: 'refused' | 'failed'; error: string }

/** The one way by which a window makes a note the next message of its chat. */
export interface NoteDoor {
  /** Settles when the note's turn has ended. `isOffered`: the engine asks for it, not the person. */
  open: (due: NoteDue, isOffered: boolean) => Promise<DoorAnswer>
}

export interface DoorDependencies {
  getSnapshot: (sessionId: string) => ChatSessionSnapshot | undefined
  submitMessage: typeof sessionActions.submitMessage
  setMessages: (sessionId: string, messages: Messages) => unknown
  clearSubmitError: (sessionId: string) => unknown
  isBusy: (sessionId: string) => boolean
  isShownHere: (sessionId: string) => boolean
  /** Whether the engine has given the note to its chat. */
  isDelivered: (due: NoteDue) => Promise<boolean>
}

export const isChatBusyForNote = (chat: ChatSessionSnapshot | undefined, pendingInput: number) =>
  !chat?.session ||
  pendingInput > 0 ||
  chat.pendingCancelPromptAttemptId !== null ||
  chat.activePromptAttemptId !== null ||
  chat.chatState !== 'idle'

const buildCrossNoteMessage = ({ messageId, prompt }: NoteDue): ChatMessage => ({
  ...buildUserMessage(prompt),
  id: messageId,
})

const crossNoteMeta = ({ noteId, messageId }: NoteDue): PromptMeta => ({ marlo: { crossNote: { noteId, messageId } } })

export function createNoteDoor(chats: DoorDependencies): NoteDoor {
  /** The messages that are under way, or have gone. */
  const marked = new Set<string>()
  const messagesOf = (sessionId: string) => chats.getSnapshot(sessionId)?.messages ?? []

  function takeBack({ sessionId, messageId }: NoteDue) {
    const others = messagesOf(sessionId).filter(({ id }) => id !== messageId)
    chats.setMessages(sessionId, others)
  }

  /** Another window was quicker, with this very note or with something else. */
  async function giveWay(due: NoteDue): Promise<DoorAnswer> {
    chats.clearSubmitError(due.sessionId)
    if (await chats.isDelivered(due)) return { kind: 'duplicate' }
    takeBack(due)
    return { kind: 'busy' }
  }

  async function submit(due: NoteDue): Promise<DoorAnswer> {
    const { sessionId, messageId } = due
    let error: string | undefined
    let isOvertaken = false
    try {
      const answer = await chats.submitMessage(sessionId, buildCrossNoteMessage(due), {
        getCurrentSnapshot: () => chats.getSnapshot(sessionId),
        onFinish: (failure) => {
          error = failure
        },
        onOvertaken: () => {
          isOvertaken = true
        },
        meta: crossNoteMeta(due),
        preAppend: true,
      })
      if (answer === 'busy') return { kind: 'busy' }
    } catch (failure) {
      error = errorText(failure)
    }
    if (isOvertaken) return giveWay(due)
    if (error === undefined) return { kind: 'submitted' }
    if (messagesOf(sessionId).at(-1)?.id !== messageId) return { kind: 'failed', error }
    takeBack(due)
    // The chat would offer to send its last message again, which is no longer the note.
    chats.clearSubmitError(sessionId)
    return { kind: 'refused', error }
  }

  return {
    async open(due, isOffered) {
      if (isOffered && !chats.isShownHere(due.sessionId)) return { kind: 'not_here' }
      if (marked.has(due.messageId)) return { kind: 'duplicate' }
      if (chats.isBusy(due.sessionId)) return { kind: 'busy' }
      marked.add(due.messageId)
      const answer = await submit(due)
      if (answer.kind !== 'submitted') marked.delete(due.messageId)
      return answer
    },
  }
}
