import type { ReactNode } from 'react'
import { surfaces } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { Dialog, DialogLayer, DialogOverlay, DialogPortal, DialogTitle } from './dialog.tsx'

/** A plain centered modal. Its actions and Escape close it, but a click outside doesn't. */
export function SimpleModal({
  isOpen,
  title,
  children,
  actions,
  onClose,
}: {
  isOpen: boolean
  title?: ReactNode
  children?: ReactNode
  actions?: ReactNode
  onClose: () => void
}) {
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogPortal className="z-9999">
        <DialogOverlay className="bg-black/20 backdrop-blur-xs" />
        <DialogLayer
          aria-describedby={undefined}
          className={cn('w-[440px] overflow-hidden px-4 pt-6 pb-0 text-qv-body text-text-primary', surfaces.overlay)}
          onPointerDownOutside={(event) => event.preventDefault()}
        >
          <div className="flex flex-col gap-8 px-8">
            {title && <DialogTitle className="font-normal text-qv-display">{title}</DialogTitle>}
            {children && <div className="px-8">{children}</div>}
            {actions && <div className="-mx-6 pt-4">{actions}</div>}
          </div>
        </DialogLayer>
      </DialogPortal>
    </Dialog>
  )
}
