import { useCallback } from 'react'
import { DEFAULT_SESSION_EXTENSIONS, defaultExtensionSet } from '../../engine/sessions/new-session.ts'
import { sessionTitleFromPrompt } from '../../engine/sessions/session-title.ts'
import { useConfig } from '../config/config-provider.tsx'
import { startNewSession } from './start-new-session.ts'
import { useNewChat } from './use-new-chat.tsx'

/** Starts a session about something that the person looks at. */
export function useStartSessionFromPrompt() {
  const { getExtensions } = useConfig()
  const newChat = useNewChat()
  return useCallback(
    async (prompt: string, { alsoEnable = [] }: { alsoEnable?: string[] } = {}) => {
      const open = newChat()
      const workingDir = window.desktopBridge.getConfig().MARLO_WORKING_DIR || '~'
      // A page that has just begun does not know them yet, and a chat without any could do nothing.
      const extensions = await getExtensions()
      const extensionConfigs = defaultExtensionSet(extensions, [...DEFAULT_SESSION_EXTENSIONS, ...alsoEnable])
      const title = sessionTitleFromPrompt(prompt) ?? undefined
      return startNewSession(prompt, open, workingDir, { extensionConfigs, title })
    },
    [getExtensions, newChat],
  )
}
