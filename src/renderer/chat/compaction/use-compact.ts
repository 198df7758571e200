import { fireAppEvent } from '../../engine/app-event.ts'
import { useChatScope } from '../controller/chat-scope.ts'
import { useChatFree } from '../working/turn-elsewhere.ts'
import { compactCommand } from './compaction-calls.ts'

/** Compacts the chat. Nothing while it does something else: the command would be refused. */
export function useCompact(): (() => void) | undefined {
  const { append } = useChatScope()
  if (!useChatFree()) return
  return () => {
    fireAppEvent('hide-alert-popover')
    append(compactCommand())
  }
}
