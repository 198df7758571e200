import { useIntl } from 'react-intl'
import { toast } from 'sonner'
import type { GuardedAction, ShortcutRefusal } from '../../../shared/channels.ts'
import { StatusDot } from '../../foundation/kit/status-dot.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { ToastNotice } from '../../foundation/toast/toast-bodies.tsx'
import { shortcutRefusedMessages as messages } from './messages.ts'

const isGuardedAction = (action: unknown): action is GuardedAction =>
  ['spawn', 'close', 'reload', 'quit', 'navigate'].includes(action as GuardedAction)

function ShortcutRefusedNotice({ action, reason }: ShortcutRefusal) {
  const { formatMessage } = useIntl()
  const isSessionRun = reason === 'session-run'
  const body = isSessionRun && action === 'close' ? messages.closeSessionRun : messages[action]
  return (
    <div data-testid="shortcut-refused-notice" className="flex items-start gap-2.5">
      <StatusDot tone="warn" size={10} label="Warning" className="mt-[5px]" />
      <div className="flex min-w-0 flex-col">
        <span className={cn(typeScale.body, fontWeight.semibold)}>
          {formatMessage(isSessionRun ? messages.titleSessionRun : messages.title)}
        </span>
        <span className={typeScale.bodyMuted}>{formatMessage(body)}</span>
      </div>
    </div>
  )
}

export function showShortcutRefusal(refusal: ShortcutRefusal) {
  if (!isGuardedAction(refusal?.action)) return
  toast.custom(
    (id) => (
      <ToastNotice close={() => toast.dismiss(id)} closesOnClick>
        <ShortcutRefusedNotice {...refusal} />
      </ToastNotice>
    ),
    { duration: 5000 },
  )
}
