import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { readAgain } from '../../engine/reads/reads.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { useChatContext } from '../../engine/sessions/chat-context.tsx'
import { type ListedApp, listAppEntries } from './app-entries.ts'

/** Without a session the engine answers what it remembers, with one what that session has. */
async function readApps(sessionId?: string): Promise<ListedApp[]> {
  try {
    return (await listAppEntries(sessionId)).filter(({ mcpServers }) => mcpServers.includes('apps'))
  } catch (error) {
    console.warn(sessionId ? 'Failed to refresh apps:' : 'Failed to load cached apps:', error)
    throw error
  }
}

/** The apps that were built in chats or imported. A read that fails leaves the list as it was. */
export function useApps() {
  const chatId = useChatContext()?.chat.sessionId || undefined
  /** The session that has last told of its apps. An import is known to none. */
  const [builder, setBuilder] = useState<string | null>()
  const sessionId = builder === undefined ? chatId : builder
  const remembered = useRead(['apps'], () => readApps())
  const found = useRead(sessionId ? ['apps', sessionId] : null, () => readApps(sessionId!))

  useEffect(
    () =>
      onAppEvent('platform-event', ({ extension, sessionId }) => {
        if (extension !== 'apps') return
        setBuilder(sessionId || undefined)
        void readAgain('apps')
      }),
    [],
  )

  const error = found.error ?? remembered.error
  return {
    apps: found.data ?? remembered.data,
    error: error === undefined ? undefined : errorText(error, 'Failed to load apps'),
    retry: () => readAgain('apps'),
    showImported() {
      setBuilder(null)
      return readAgain('apps')
    },
  }
}
