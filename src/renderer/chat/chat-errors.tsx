import { useIntl } from 'react-intl'
import { chatSessionWriter } from '../engine/chat/chat-session-store.ts'
import { engineLoss } from '../engine/connection/engine-connection.ts'
import { Button } from '../foundation/kit/button.tsx'
import { ScrollBox } from '../foundation/kit/scroll-box.tsx'
import { StatusDot } from '../foundation/kit/status-dot.tsx'
import { fontWeight, radii, surfaces, toneOutline, typeScale } from '../foundation/look/class-maps.ts'
import { cn } from '../foundation/look/cn.ts'
import { useViewNavigation } from '../foundation/navigation/view-navigation.ts'
import { useStore } from '../stores/use-store.ts'
import { columnClass } from './column.ts'
import { useChat, useChatScope } from './controller/chat-scope.ts'
import { baseChatMessages as messages } from './messages.ts'

/** The chat could not be opened. */
export function SessionLoadErrorPanel({ error }: { error: string }) {
  const { formatMessage } = useIntl()
  const setView = useViewNavigation()
  const title = formatMessage(messages.failedToLoadSession)
  return (
    <div className="flex flex-1 items-center justify-center p-qv-page">
      <div
        role="alert"
        data-testid="session-load-error"
        className={cn('flex w-full max-w-md flex-col items-start gap-3 p-5', surfaces.card)}
      >
        <h2 className={cn('flex items-center gap-2.5', typeScale.h1, fontWeight.semibold)}>
          <StatusDot tone="err" size={10} label={title} />
          {title}
        </h2>
        <ScrollBox className={cn('max-h-60 w-full wrap-anywhere whitespace-pre-wrap', typeScale.bodyMuted)}>
          {error}
        </ScrollBox>
        <Button variant="primary" onClick={() => setView('chat')}>
          {formatMessage(messages.goHome)}
        </Button>
      </div>
    </div>
  )
}

/** The last prompt failed, and nothing is lost. */
export function SubmitErrorBanner() {
  const { formatMessage } = useIntl()
  const { sessionId } = useChatScope()
  const error = useChat((chat) => chat.submitError)
  const ending = useStore(engineLoss, (loss) => (loss?.kind === 'ended' ? loss.reason : undefined))
  if (error === undefined) return null
  const title = formatMessage(messages.promptFailed)
  return (
    <div className={cn(columnClass, 'pt-3 pb-2')}>
      <div
        role="status"
        data-testid="submit-error-banner"
        className={cn('flex items-start gap-3 bg-qv-surface p-3', radii.card, toneOutline.warn)}
      >
        <StatusDot tone="warn" label={title} className="mt-1.5" />
        <div className="min-w-0 flex-1 text-qv-body">
          <p className={fontWeight.semibold}>{title}</p>
          <p className="max-h-32 overflow-y-auto wrap-anywhere whitespace-pre-wrap text-qv-ink-2">{ending ?? error}</p>
          {ending === undefined && <p className={typeScale.meta}>{formatMessage(messages.promptFailedHint)}</p>}
        </div>
        <Button size="sm" variant="ghost" onClick={() => chatSessionWriter.clearSubmitError(sessionId)}>
          {formatMessage(messages.dismiss)}
        </Button>
      </div>
    </div>
  )
}
