import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { usePublishLiveRun } from '../../../chat/chat-workspace.tsx'
import { useChat, useChatScope } from '../../../chat/controller/chat-scope.ts'
import { createKept } from '../../../chat/kept-by-chat.ts'
import { useIsLocalEdition } from '../../../engine/edition/use-edition.ts'
import { InspectableRun } from '../panel/fleet/inspectable-run.tsx'
import { isLocalLiveRun } from '../run/is-local-live-run.ts'
import { type RunWatch, useSwarmRun } from '../run/use-swarm-run.ts'
import type { SwarmRunView } from '../run-view.ts'

interface ChatRun {
  run: SwarmRunView
  /** It stands beside the conversation. */
  isLive: boolean
}

const ChatRunContext = createContext<ChatRun | null>(null)

const POLL_MS = 500

/** A chat that had to make room for others shows what was built in it when it comes back. */
const watches = createKept<RunWatch | null>(null, () => false)

/**
 * Follows the run of the chat's folder for both places that show it. It stands above them: a run moves from one to the
 * other when it ends, and whoever began to watch only then would take it for one of long ago.
 */
export function ChatRunProvider({ children }: { children: ReactNode }) {
  const { sessionId, isActiveSession } = useChatScope()
  const isLocal = useIsLocalEdition()
  const workingDir = useChat((chat) => chat.session?.working_dir)
  const resident = useMemo(() => watches.of(sessionId), [sessionId])
  const run = useSwarmRun(workingDir, POLL_MS, { resident, isResting: !isActiveSession })
  const isLive = isLocalLiveRun({ isLocal, run })
  usePublishLiveRun(sessionId, isLive)
  const shown = useMemo(() => ({ run, isLive }), [run, isLive])
  return (
    <ChatRunContext value={shown}>
      <InspectableRun run={run} workingDir={workingDir} isSeen={isActiveSession}>
        {children}
      </InspectableRun>
    </ChatRunContext>
  )
}

export function useChatRun(): ChatRun {
  const shown = useContext(ChatRunContext)
  if (!shown) throw new Error('This belongs inside a chat')
  return shown
}
