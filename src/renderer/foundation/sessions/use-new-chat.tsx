import { useCallback } from 'react'
import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { toast } from 'sonner'
import { resumeSessionPath } from '../../engine/activity/needs-you.ts'
import { type AppEventDetails, fireAppEvent } from '../../engine/app-event.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import { Button } from '../kit/button.tsx'
import { StatusDot } from '../kit/status-dot.tsx'
import { fontWeight } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { hasGoneOnSince } from '../navigation/gone-on.ts'
import { ToastNotice } from '../toast/toast-bodies.tsx'
import { newChatMessages as messages } from './messages.ts'

const NOTICE_MS = 10_000

interface NewChat extends Omit<AppEventDetails['add-active-session'], 'sessionId'> {
  session: SessionRecord | { id: string }
  /** Whether the screen that waits for it is still there, and leaves its place to the chat. */
  replaces?: boolean
}

/** Shows a chat that is ready now. */
export type OpenNewChat = (chat: NewChat) => void

/**
 * Call it when the person asks for a chat, and what it answers when there is one. That shows the chat only to somebody
 * who still waits for it: others go on where they are, and a notice leads to it.
 */
export function useNewChat() {
  const navigate = useNavigate()
  const { formatMessage } = useIntl()
  return useCallback(
    (askedAt = performance.now()): OpenNewChat =>
      ({ session, replaces, ...first }) => {
        const { id } = session
        const { initialMessage, noAutoSubmit, isToStart } = first
        const isAwaited = replaces ?? !hasGoneOnSince(askedAt)
        fireAppEvent('session-created', 'name' in session ? { session } : undefined)
        // One that has nothing to do yet can wait until somebody wants to see it.
        if (isAwaited || initialMessage || isToStart) fireAppEvent('add-active-session', { sessionId: id, ...first })
        // A page that is loaded anew before the message went still has it.
        const isKept = !noAutoSubmit && !isToStart
        const state = { disableAnimation: true, ...(isKept && { initialMessage }) }
        const open = (replace = false) => void navigate(resumeSessionPath(id), { replace, state })
        if (isAwaited) return open(replaces)
        toast.custom(
          (notice) => (
            <ToastNotice close={() => toast.dismiss(notice)} closesOnClick>
              <div data-testid="new-chat-ready" className="-my-1 flex items-center gap-2.5">
                <StatusDot tone="ok" size={10} label="Success" />
                <span className={cn('min-w-0 flex-1', fontWeight.semibold)}>{formatMessage(messages.ready)}</span>
                <Button size="sm" onClick={() => open()}>
                  {formatMessage(messages.open)}
                </Button>
              </div>
            </ToastNotice>
          ),
          { duration: NOTICE_MS },
        )
      },
    [navigate, formatMessage],
  )
}
