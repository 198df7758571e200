import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { CloseRunPrompt } from '../../../shared/channels.ts'
import { Button } from '../../foundation/kit/button.tsx'
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogLayer,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from '../../foundation/kit/dialog.tsx'
import { StatusDot } from '../../foundation/kit/status-dot.tsx'
import { surfaces, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { confirmCloseRunMessages as messages } from './messages.ts'

const textsOfRuns = {
  title: messages.title,
  body: messages.body,
  keep: messages.keepRunning,
  stop: messages.stopAndClose,
  stopping: messages.stopping,
}
const textsOfTurns = {
  title: messages.turnTitle,
  body: messages.turnBody,
  keep: messages.keepAnswering,
  stop: messages.stopAnswerAndClose,
  stopping: messages.stoppingAnswer,
}

/** Asks before a window closes over live work. */
export function ConfirmCloseRunDialog({
  runs,
  turns,
  onKeepRunning,
  onStopAndClose,
}: CloseRunPrompt & { onKeepRunning: () => void; onStopAndClose: () => void }) {
  const { formatMessage } = useIntl()
  const [isStopping, setStopping] = useState(false)
  const texts = runs.length > 0 ? textsOfRuns : textsOfTurns

  const stop = () => {
    setStopping(true)
    onStopAndClose()
  }

  return (
    <Dialog open onOpenChange={(open) => !open && !isStopping && onKeepRunning()}>
      <DialogPortal className="z-10000">
        <DialogOverlay data-testid="confirm-close-run-scrim" className="bg-black/60" />
        <DialogLayer
          aria-modal
          data-testid="confirm-close-run-dialog"
          onPointerDownOutside={(event) => event.preventDefault()}
          className={cn(
            'flex max-h-[calc(100dvh-2rem)] w-full max-w-[min(460px,calc(100vw-2rem))] flex-col gap-5 p-5',
            surfaces.overlay,
          )}
        >
          <div className="flex min-h-0 items-start gap-3">
            <StatusDot tone="warn" size={10} label={formatMessage(messages.warning)} className="mt-[7px]" />
            <div className="flex max-h-full min-w-0 flex-col gap-1 overflow-y-auto">
              <DialogTitle>{formatMessage(texts.title)}</DialogTitle>
              <DialogDescription asChild>
                <div>
                  <p>{formatMessage(texts.body)}</p>
                  <ul data-testid="confirm-close-run-runs" className="mt-3 flex flex-col gap-1 text-qv-ink">
                    {runs.map(({ runId, runDir }) => (
                      <li key={runId} className={typeScale.mono}>
                        {formatMessage(messages.runLine, { runId, runDir })}
                      </li>
                    ))}
                    {turns.map(({ sessionId, sessionName }) => (
                      <li key={sessionId}>{formatMessage(messages.turnLine, { name: sessionName ?? sessionId })}</li>
                    ))}
                  </ul>
                </div>
              </DialogDescription>
            </div>
          </div>
          <DialogFooter>
            <Button disabled={isStopping} onClick={onKeepRunning}>
              {formatMessage(texts.keep)}
            </Button>
            <Button variant="destructive" data-testid="confirm-close-run-stop" disabled={isStopping} onClick={stop}>
              {formatMessage(isStopping ? texts.stopping : texts.stop)}
            </Button>
          </DialogFooter>
        </DialogLayer>
      </DialogPortal>
    </Dialog>
  )
}
