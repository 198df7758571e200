import { createStore } from '../stores/create-store.ts'
import { useStore } from '../stores/use-store.ts'
import { currentWorkingDir } from './current-working-dir.ts'

/** Where the chat works that the window showed last. */
export const shownChatFolder = createStore<string | undefined>(undefined)

/** What pages beside the chats mean by “this project”. */
export const projectFolder = (): string => shownChatFolder.get() || currentWorkingDir()
export const useProjectFolder = (): string => useStore(shownChatFolder) || currentWorkingDir()
