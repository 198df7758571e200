import type { ReactNode } from 'react'

/** Stays at the top of the conversation. */
export const ConversationTopDock = ({ children }: { children: ReactNode }) => (
  <div data-testid="conversation-top-dock" className="sticky top-0 z-20 bg-qv-bg empty:hidden">
    {children}
  </div>
)
