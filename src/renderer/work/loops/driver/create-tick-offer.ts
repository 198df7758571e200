import { errorText } from '../../../../shared/error-text.ts'
import { parseLoopTickMessageId } from '../../../../shared/loops/tick-message-id.ts'
import type { TickDue } from '../../../../shared/protocol/engine-calls.ts'
import type { TickRefusal } from '../../../../shared/protocol/loops.ts'
import type { ChatMessage, Messages } from '../../../engine/chat/chat-message.ts'
import type { ChatSessionSnapshot } from '../../../engine/chat/chat-session-store.ts'
import { buildUserMessage } from '../../../engine/chat/user-message.ts'
import type { PromptMeta } from '../../../engine/sessions/prompt.ts'
import type { sessionActions } from '../../../engine/sessions/session-actions.ts'

/** What must clear before the chat can take a tick. */
export type TickWait = 'session' | 'turn'

export type TickOfferResult =
  | { kind: 'submitted' | 'duplicate' }
  | { kind: 'refused'; reason: TickRefusal; waitsOn?: TickWait }
  /** It was answered in part, and stays in the chat. */
  | { kind: 'failed'; error: string }

export interface TickOfferDeps {
  getSnapshot: (sessionId: string) => ChatSessionSnapshot | undefined
  loadSession: (sessionId: string) => Promise<void>
  submitMessage: typeof sessionActions.submitMessage
  setMessages: (sessionId: string, messages: Messages) => unknown
  clearSubmitError: (sessionId: string) => unknown
  /** How much the person has queued here. */
  pendingUserInput: (sessionId: string) => number
  /** Whether the person has queued something in any window. */
  isUserInputWaiting: (sessionId: string) => Promise<boolean>
  /** Whether the tick runs or has run, through another window. */
  isTaken: (due: TickDue) => Promise<boolean>
  tickRefused: (sessionId: string, loopId: string, n: number, reason: TickRefusal) => Promise<void>
}

export function buildLoopTickMessage({ loopId, n, messageId, prompt }: TickDue): ChatMessage {
  const message = buildUserMessage(prompt)
  return { ...message, id: messageId, metadata: { ...message.metadata, loopTick: { loopId, n, messageId } } }
}

export const loopTickMeta = ({ loopId, n, messageId }: TickDue): PromptMeta => ({
  marlo: { loopTick: { loopId, n, messageId } },
})

/** Why the chat cannot begin a turn now. */
export function turnBlockReason(chat: ChatSessionSnapshot): TickRefusal | undefined {
  if (chat.pendingCancelPromptAttemptId !== null) return { kind: 'pending_cancel' }
  if (chat.activePromptAttemptId !== null || chat.chatState !== 'idle') return { kind: 'turn_running' }
}

export function tickWaitCleared(wait: TickWait, chat: ChatSessionSnapshot | undefined, pendingInput: number): boolean {
  if (wait === 'session') return chat?.session !== undefined && chat.sessionLoadError === undefined
  return pendingInput === 0 && (!chat || !turnBlockReason(chat))
}

/** Runs due ticks as turns of their chats, each of them once. */
export function createTickOffer(chats: TickOfferDeps) {
  /** The messages that are under way, or have gone. */
  const offered = new Set<string>()

  async function refuse(due: TickDue, reason: TickRefusal, waitsOn?: TickWait): Promise<TickOfferResult> {
    const { sessionId, loopId, n, messageId } = due
    offered.delete(messageId)
    await chats.tickRefused(sessionId, loopId, n, reason).catch((error) => {
      console.error(`Could not tell Vesk that loop tick ${n} of ${sessionId} was refused (${reason.kind}):`, error)
    })
    return { kind: 'refused', reason, ...(waitsOn && { waitsOn }) }
  }

  function takeBack({ sessionId, messageId }: TickDue) {
    const messages = chats.getSnapshot(sessionId)?.messages ?? []
    chats.setMessages(
      sessionId,
      messages.filter(({ id }) => id !== messageId),
    )
    // The chat would offer to send its last message again, which is no longer the tick's.
    chats.clearSubmitError(sessionId)
  }

  async function submit(due: TickDue): Promise<TickOfferResult> {
    const { sessionId, messageId } = due
    let error: string | undefined
    let isOvertaken = false
    try {
      const answer = await chats.submitMessage(sessionId, buildLoopTickMessage(due), {
        getCurrentSnapshot: () => chats.getSnapshot(sessionId),
        onFinish: (failure) => {
          error = failure
        },
        onOvertaken: () => {
          isOvertaken = true
        },
        meta: loopTickMeta(due),
        preAppend: true,
      })
      if (answer === 'busy') return refuse(due, { kind: 'turn_running' }, 'turn')
    } catch (failure) {
      error = errorText(failure)
    }
    if (isOvertaken) {
      chats.clearSubmitError(sessionId)
      if (await chats.isTaken(due)) return { kind: 'duplicate' }
      takeBack(due)
      return refuse(due, { kind: 'turn_running' }, 'turn')
    }
    if (error === undefined) return { kind: 'submitted' }
    if (chats.getSnapshot(sessionId)?.messages.at(-1)?.id === messageId) {
      takeBack(due)
      return refuse(due, { kind: 'submit_failed', error })
    }
    offered.delete(messageId)
    return { kind: 'failed', error }
  }

  /** Settles when the tick's turn has ended, or when it is known that there will be none. */
  return async function offer(due: TickDue): Promise<TickOfferResult> {
    const { sessionId, loopId, n, messageId } = due
    if (offered.has(messageId)) return { kind: 'duplicate' }
    offered.add(messageId)
    const named = parseLoopTickMessageId(messageId)
    if (named?.loopId !== loopId || named.n !== n)
      console.warn(`loops/tickDue carries message id ${messageId}, which is not tick ${n} of ${loopId}`)

    if (!chats.getSnapshot(sessionId)?.session) await chats.loadSession(sessionId)
    const isInputWaiting = await chats.isUserInputWaiting(sessionId)
    const chat = chats.getSnapshot(sessionId)
    if (!chat?.session) {
      const error = chat?.sessionLoadError ?? 'the chat did not load into this window'
      return refuse(due, { kind: 'load_failed', error }, 'session')
    }
    const block = turnBlockReason(chat)
    if (block) return refuse(due, block, 'turn')
    if (isInputWaiting || chats.pendingUserInput(sessionId) > 0) return refuse(due, { kind: 'queued_message' }, 'turn')
    return submit(due)
  }
}
