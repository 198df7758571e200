import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import { DialogFooter, DialogTitle } from '../../../foundation/kit/dialog.tsx'
import { ModalDialog } from '../../../foundation/kit/modal-dialog.tsx'
import { surfaces, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { loopControlMessages, loopStopMessages as messages } from '../messages.ts'

interface LoopStopDialogProps {
  open: boolean
  /** A tick or its check runs. */
  running: boolean
  /** The last tick. */
  after?: number
  onKeep: () => void
  onStop: () => void
}

export function LoopStopDialog({ open, running, after, onKeep, onStop }: LoopStopDialogProps) {
  const { formatMessage } = useIntl()
  const body =
    after === undefined
      ? formatMessage(messages.beforeFirst)
      : formatMessage(running ? messages.running : messages.idle, { n: String(after) })
  return (
    <ModalDialog
      open={open}
      onClose={onKeep}
      data-testid="loop-stop-dialog"
      panelClassName={cn('flex w-[26rem] flex-col gap-2 p-5', surfaces.overlay)}
    >
      <DialogTitle>{formatMessage(messages.title)}</DialogTitle>
      <p className={typeScale.bodyMuted}>{body}</p>
      <DialogFooter className="pt-3">
        <Button onClick={onKeep}>{formatMessage(messages.keep)}</Button>
        <Button variant="destructive" onClick={onStop}>
          {formatMessage(loopControlMessages.stopLoop)}
        </Button>
      </DialogFooter>
    </ModalDialog>
  )
}
