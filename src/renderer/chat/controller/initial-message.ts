import { useEffect, useRef } from 'react'
import { useLocation, useNavigate, useSearchParams } from 'react-router'
import { fireAppEvent, type InitialMessage } from '../../engine/app-event.ts'
import type { ChatState, Messages } from '../../engine/chat/chat-message.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import { substituteRecipeParameters } from '../recipe/recipe-texts.ts'
import { useChat, useChatScope } from './chat-scope.ts'

interface OpenedChat {
  session?: SessionRecord
  messages: Messages
  chatState: ChatState
  initialMessage?: InitialMessage
  canAutoSubmit: boolean
  /** The address asks for this chat to begin at once. */
  isToStart: boolean
}

/** A recipe whose parameters have no values yet cannot begin. */
const needsParameters = ({ session_type, recipe, user_recipe_values }: SessionRecord) =>
  session_type !== 'scheduled' && (recipe?.parameters?.length ?? 0) > 0 && !user_recipe_values

const NEWEST_AGAIN: InitialMessage = { msg: '', images: [] }

/** What a chat that has just been opened is to send by itself, as soon as it can. */
export function firstSubmission(chat: OpenedChat): InitialMessage | undefined {
  const { session, messages, chatState, initialMessage, canAutoSubmit, isToStart } = chat
  if (!session || !canAutoSubmit || chatState !== 'idle') return
  const isReady = !needsParameters(session)
  if (initialMessage && session.message_count === 0 && messages.length === 0)
    return isReady ? initialMessage : undefined
  if (!isToStart) return
  // A fork sends its message once the conversation before it is there.
  if (initialMessage) return messages.length > 0 ? initialMessage : undefined
  return isReady ? NEWEST_AGAIN : undefined
}

/** The text in which the recipe's parameters have their values. */
export function filledMessage(message: InitialMessage | undefined, session: SessionRecord | undefined) {
  if (!message || !session?.recipe?.prompt || !session.user_recipe_values) return message
  return { ...message, msg: substituteRecipeParameters(message.msg, session.user_recipe_values) }
}

/** Sends the message with which the chat was opened, once. */
export function useAutoSubmitInitialMessage(initialMessage: InitialMessage | undefined, canAutoSubmit: boolean) {
  const { sessionId, controller, send } = useChatScope()
  const navigate = useNavigate()
  const { pathname, state } = useLocation()
  const [query] = useSearchParams()
  const isToStart = query.get('resumeSessionId') === sessionId && query.get('shouldStartVevev') === 'true'
  const isSubmitted = useRef(false)
  const submission = useChat((chat) =>
    isSubmitted.current ? undefined : firstSubmission({ ...chat, initialMessage, canAutoSubmit, isToStart }),
  )

  useEffect(() => {
    if (!submission || isSubmitted.current) return
    isSubmitted.current = true
    const isTaken = send(filledMessage(submission, controller.get().session)!)
    if (isTaken && initialMessage) fireAppEvent('clear-initial-message', { sessionId })
    if (!isToStart) return
    // Whoever loads the page again does not want the message to be sent again.
    const rest = new URLSearchParams(query)
    rest.delete('shouldStartVevev')
    navigate(`${pathname}?${rest}`, { replace: true, state: { ...state, initialMessage: undefined } })
  }, [submission, initialMessage, isToStart, sessionId, controller, send, navigate, pathname, query, state])
}
