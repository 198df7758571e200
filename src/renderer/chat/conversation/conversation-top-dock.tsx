import type { ReactNode } from 'react'
import { useStore } from '../../stores/use-store.ts'
import { useChatScope } from '../controller/chat-scope.ts'

/** Between what floats over the conversation and its first line. */
const GAP = 8

/** Stays at the top of the conversation. Its background reaches up behind what floats there. */
export function ConversationTopDock({ children }: { children: ReactNode }) {
  const height = useStore(useChatScope().railHeight)
  const clearance = height > 0 ? height + GAP : 0
  return (
    <>
      {clearance > 0 && <div data-testid="session-rail-clearance" style={{ height: clearance }} />}
      <div
        data-testid="conversation-top-dock"
        data-clearance={clearance}
        className="sticky top-0 z-20 bg-qv-bg empty:hidden"
        style={{ marginTop: -clearance, paddingTop: clearance }}
      >
        {children}
      </div>
    </>
  )
}
