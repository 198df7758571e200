import { useCallback, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { useChatContext } from '../../engine/sessions/chat-context.tsx'
import { createAnswerOrder } from '../../stores/answer-order.ts'
import { type ListedApp, listAppEntries } from './app-entries.ts'

/** The apps that were built in chats or imported. A read that fails leaves the list as it was. */
export function useApps() {
  const chatId = useChatContext()?.chat.sessionId || undefined
  const [order] = useState(createAnswerOrder)
  /** Only its failure is told. An answer that comes after that is still better than none. */
  const lastRead = useRef(0)
  const [state, setState] = useState<{ apps?: ListedApp[]; error?: string }>({})

  const read = useCallback(
    async (sessionId?: string) => {
      const isNews = order.ask()
      const number = ++lastRead.current
      try {
        const apps = (await listAppEntries(sessionId)).filter(({ mcpServers }) => mcpServers.includes('apps'))
        if (isNews()) setState({ apps })
      } catch (error) {
        console.warn(sessionId ? 'Failed to refresh apps:' : 'Failed to load cached apps:', error)
        if (number === lastRead.current)
          setState(({ apps }) => ({ apps, error: errorText(error, 'Failed to load apps') }))
      }
    },
    [order],
  )

  useEffect(() => void read(), [read])
  useEffect(() => void (chatId && read(chatId)), [chatId, read])
  useEffect(
    () =>
      onAppEvent('platform-event', ({ extension, sessionId }) => {
        if (extension === 'apps' && (sessionId || chatId)) void read(sessionId || chatId)
      }),
    [chatId, read],
  )

  return { ...state, read, retry: () => read(chatId) }
}
