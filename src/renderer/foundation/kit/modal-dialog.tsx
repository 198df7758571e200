import type * as Primitive from 'radix-ui/dialog'
import type { ComponentProps } from 'react'
import { layers } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { DialogLayer, DialogOverlay, DialogPortal } from './dialog.tsx'
import { FormDialog } from './form-dialog.tsx'

/** Whether an element belongs to the bubble of the guided tour, which people use while a dialog is open. */
export function isInsideTourBubble(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false
  // A press is judged after its click, and by then the next step may have no such button.
  return !target.isConnected || target.closest('[data-testid="vesk-tour-bubble"]') !== null
}

export type ModalDialogProps = Omit<ComponentProps<typeof Primitive.Content>, 'className'> & {
  open: boolean
  onClose: () => void
  panelClassName?: string
  layerClassName?: string
}

/** A bare modal layer for the larger dialogs, which draw their own panel. Name it with `DialogTitle` or `aria-label`. */
export function ModalDialog({
  open,
  onClose,
  panelClassName,
  layerClassName = layers.overlay,
  onPointerDownOutside,
  ...rest
}: ModalDialogProps) {
  return (
    <FormDialog open={open} onClose={onClose}>
      <DialogPortal className={layerClassName}>
        <DialogOverlay />
        <DialogLayer
          aria-describedby={undefined}
          {...rest}
          className={cn('w-fit', panelClassName)}
          onPointerDownOutside={(event) => {
            if (isInsideTourBubble(event.detail.originalEvent.target)) event.preventDefault()
            else onPointerDownOutside?.(event)
          }}
        />
      </DialogPortal>
    </FormDialog>
  )
}
