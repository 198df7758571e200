import { useEffect, useEffectEvent, useRef } from 'react'
import { chatSessionReader } from '../../engine/chat/chat-session-store.ts'
import { isRecipeTrusted } from '../../engine/recipes/recipe-trust.ts'
import { shownInChat } from '../../engine/recipes/shown-recipe.ts'
import { deleteSession, readSessionListItem } from '../../engine/sessions/session-calls.ts'
import { wasUsed } from '../../engine/sessions/session-record.ts'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { acceptedRecipes, useAwaitsTrust } from './accepted-recipes.ts'

/** Asks whether the chat's recipe may begin: when the chat is seen, and again each time after a no. */
export function useTrustQuestion() {
  const { sessionId, isActiveSession } = useChatScope()
  const recipe = useChat((chat) => chat.session?.recipe)
  const isToAsk = useAwaitsTrust() && isActiveSession
  const setView = useViewNavigation()
  /** Whoever has gone on to another screen stays there. */
  const leave = useEffectEvent(() => isActiveSession && setView('chat'))

  /** The question stays when the person goes to another chat. */
  const asked = useRef<typeof recipe>(undefined)

  useEffect(() => {
    const { session } = chatSessionReader.getSnapshot(sessionId) ?? {}
    const shown = session && shownInChat(session)
    if (!recipe || !shown || !isToAsk || asked.current === recipe) return
    asked.current = recipe
    void isRecipeTrusted(shown).then(async (isTrusted) => {
      if (isTrusted) return acceptedRecipes.set(sessionId, recipe)
      leave()
      await deleteIfEmpty(sessionId)
      asked.current = undefined
    })
  }, [isToAsk, recipe, sessionId])
}

/** A chat that was only made for its recipe goes with it. The engine is asked: another window may have written there. */
async function deleteIfEmpty(sessionId: string) {
  if (chatSessionReader.getSnapshot(sessionId)?.messages.length) return
  try {
    if (!wasUsed(await readSessionListItem(sessionId))) await deleteSession(sessionId)
  } catch (error) {
    console.error('Failed to delete declined recipe session:', error)
  }
}
