import { fireAppEvent } from '../../engine-client/app-event.ts'
import { useChatScope } from '../controller/chat-scope.ts'
import { useIsChatFree } from '../working/turn-elsewhere.ts'
import { buildCompactCommand } from './compaction-calls.ts'

/** Returns a function that compacts the chat, or undefined while the chat is busy and would reject the command. */
export function useCompactChat(): (() => void) | undefined {
  const { append } = useChatScope()
  if (!useIsChatFree()) return
  return () => {
    fireAppEvent('hide-alert-popover')
    append(buildCompactCommand())
  }
}
