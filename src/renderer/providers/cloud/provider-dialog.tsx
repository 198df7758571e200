import type { ReactNode } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { cn } from '../../foundation/look/cn.ts'
import { ProviderTile } from '../marks/provider-tile.tsx'

/** The frame of the dialogs that set up a provider: its mark, what is asked, and the answer below. */
export function ProviderDialog({
  testId,
  tile,
  title,
  description,
  onClose,
  className,
  children,
}: {
  testId: string
  tile: { id: string; label: string }
  title: string
  description: string
  onClose: () => void
  className: string
  children: ReactNode
}) {
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent data-testid={testId} className={cn('max-h-[90dvh]', className)}>
        <DialogHeader className="gap-2.5">
          <DialogTitle className="flex items-center gap-3">
            <ProviderTile providerId={tile.id} label={tile.label} size="md" />
            <span className="min-w-0">{title}</span>
          </DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        {children}
      </DialogContent>
    </Dialog>
  )
}
