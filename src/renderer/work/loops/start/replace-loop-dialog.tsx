import { useIntl } from 'react-intl'
import type { LoopState } from '../../../chat/loop/chat-loop-context.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { DialogFooter, DialogTitle } from '../../../foundation/kit/dialog.tsx'
import { ModalDialog } from '../../../foundation/kit/modal-dialog.tsx'
import { surfaces, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { lastTickOf } from '../loop-facts.ts'
import { startLoopMessages as messages } from './messages.ts'

interface ReplaceLoopDialogProps {
  open: boolean
  state: LoopState
  onKeep: () => void
  onReplace: () => void
}

/** A chat has one loop at most. */
export function ReplaceLoopDialog({ open, state, onKeep, onReplace }: ReplaceLoopDialogProps) {
  const { formatMessage } = useIntl()
  const last = state.kind === 'loop' ? lastTickOf(state.loop) : undefined
  const body =
    state.kind === 'unreadable'
      ? formatMessage(messages.replaceBodyUnreadable)
      : last
        ? formatMessage(messages.replaceBody, { n: String(last.n) })
        : formatMessage(messages.replaceBodyNoTick)
  return (
    <ModalDialog
      open={open}
      onClose={onKeep}
      data-testid="loop-replace-dialog"
      panelClassName={cn('flex w-[26rem] flex-col gap-2 p-5', surfaces.overlay)}
    >
      <DialogTitle>{formatMessage(messages.replaceTitle)}</DialogTitle>
      <p className={typeScale.bodyMuted}>{body}</p>
      <DialogFooter className="pt-3">
        <Button data-testid="loop-replace-keep" onClick={onKeep}>
          {formatMessage(messages.replaceKeep)}
        </Button>
        <Button variant="destructive" data-testid="loop-replace" onClick={onReplace}>
          {formatMessage(messages.replace)}
        </Button>
      </DialogFooter>
    </ModalDialog>
  )
}
