import { useEffect, useRef, useState } from 'react'
import { isRecipeTrusted } from '../../engine/recipes/recipe-trust.ts'
import { deleteSession } from '../../engine/sessions/session-calls.ts'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'

/** Whether the chat's recipe may begin. The person is asked when the chat is seen; a chat that is declined goes. */
export function useRecipeAccepted(): boolean {
  const { sessionId, isActiveSession } = useChatScope()
  const recipe = useChat((chat) => chat.session?.recipe)
  const isScheduled = useChat((chat) => chat.session?.session_type === 'scheduled')
  const setView = useViewNavigation()
  const [accepted, setAccepted] = useState<typeof recipe>()
  const isAccepted = !recipe || isScheduled || recipe === accepted

  /** The question stays when the person goes to another chat. */
  const asked = useRef<typeof recipe>(undefined)

  useEffect(() => {
    if (isAccepted || !isActiveSession || asked.current === recipe) return
    asked.current = recipe
    void isRecipeTrusted(recipe).then(async (isTrusted) => {
      if (isTrusted) return setAccepted(recipe)
      try {
        await deleteSession(sessionId)
      } catch (error) {
        console.error('Failed to delete declined recipe session:', error)
      }
      setView('chat')
    })
  }, [isAccepted, isActiveSession, recipe, sessionId, setView])

  return isAccepted
}
