import { lazy } from 'react'
import { columnClass } from '../../../chat/column.ts'
import { useChat } from '../../../chat/controller/chat-scope.ts'
import { useIsLocalEdition } from '../../../engine/edition/use-edition.ts'
import { SWARM_BUILD_MODEL } from '../../../engine/providers/provider-names.ts'
import { ScrollArea } from '../../../foundation/kit/scroll-area.tsx'
import { cn } from '../../../foundation/look/cn.ts'
import { useChatRun } from './chat-run.tsx'

// Few chats build.
const ChatRunPanel = lazy(() => import('./chat-run-panel.tsx'))

/** Beside the conversation, while the run goes on. */
export const RunBesideChat = () => (
  <ScrollArea className="min-h-0 flex-1" paddingX={4} paddingY={4}>
    <ChatRunPanel />
  </ScrollArea>
)

/** Under the conversation: what a run has come to, and with which values the next one will begin. */
export function RunUnderChat() {
  const isLocal = useIsLocalEdition()
  const { run, isLive } = useChatRun()
  const isBuilder = useChat((chat) => chat.session?.model_config?.model_name === SWARM_BUILD_MODEL)
  if (!isLocal || isLive || !(run.present || isBuilder)) return null
  return (
    <div className={cn(columnClass, 'pb-8')}>
      <ChatRunPanel />
    </div>
  )
}
