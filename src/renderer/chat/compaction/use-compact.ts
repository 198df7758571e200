import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { compactCommand } from './compaction-calls.ts'

/** Compacts the chat. Nothing while it does something else: the command would be refused. */
export function useCompact(): (() => void) | undefined {
  const { append } = useChatScope()
  const isBusy = useChat((chat) => chat.chatState !== 'idle' || chat.queueProcessingBlocked)
  return isBusy ? undefined : () => void append(compactCommand())
}
