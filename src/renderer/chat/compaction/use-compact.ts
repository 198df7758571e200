import { fireAppEvent } from '../../engine/app-event.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { useTurnElsewhere } from '../working/turn-elsewhere.ts'
import { compactCommand } from './compaction-calls.ts'

/** Compacts the chat. Nothing while it does something else: the command would be refused. */
export function useCompact(): (() => void) | undefined {
  const { sessionId, append } = useChatScope()
  const isWorking = useChat((chat) => chat.chatState !== 'idle')
  const isStopping = useChat((chat) => chat.queueProcessingBlocked)
  const elsewhere = useTurnElsewhere(sessionId, isWorking)
  if (isWorking || isStopping || elsewhere) return
  return () => {
    fireAppEvent('hide-alert-popover')
    append(compactCommand())
  }
}
