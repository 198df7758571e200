import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import X from 'lucide-react/icons/x'
import { useRef } from 'react'
import { useIntl } from 'react-intl'
import { copyText } from '../clipboard/copy-text.ts'
import { useCopiedState } from '../clipboard/use-copied-state.ts'
import { fontWeight, surfaces, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { Button } from './button.tsx'
import { Chip } from './chip.tsx'
import { Dialog, DialogLayer, DialogOverlay, DialogPortal, DialogTitle } from './dialog.tsx'
import { dialogMessages as messages } from './messages.ts'

export interface TextContext {
  label: string
  value: string
}

const COPIED_MS = 1200

export function FullTextDialog({
  label,
  text,
  context = [],
  mono = false,
  onClose,
}: {
  label: string
  text: string
  context?: readonly TextContext[]
  mono?: boolean
  onClose: () => void
}) {
  const { formatMessage } = useIntl()
  const closeButton = useRef<HTMLButtonElement>(null)
  const [isCopied, noteCopy] = useCopiedState(COPIED_MS)

  const copy = async () => {
    await copyText(text)
    noteCopy()
  }

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogPortal className="z-60">
        <DialogOverlay data-testid="reveal-backdrop" className="bg-black/60" />
        <DialogLayer
          data-testid="reveal-dialog"
          aria-describedby={undefined}
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            closeButton.current?.focus()
          }}
          className={cn(
            'top-[8vh] mt-0 flex max-h-[84vh] w-[calc(100%-2rem)] max-w-[896px] flex-col overflow-hidden',
            surfaces.overlay,
            typeScale.body,
          )}
        >
          <header className="flex min-h-12 items-center gap-2 border-b border-qv-border px-4">
            <DialogTitle className={cn(typeScale.h2, fontWeight.semibold, 'shrink-0')}>{label}</DialogTitle>
            <div className="flex min-w-0 flex-1 flex-wrap gap-1 py-1.5">
              {context.map((entry) => (
                <Chip key={entry.label} title={`${entry.label}: ${entry.value}`} fit className="text-qv-ink">
                  <span className="text-qv-ink-3">{entry.label}</span> {entry.value}
                </Chip>
              ))}
            </div>
            <Button size="sm" icon={isCopied ? <Check /> : <Copy />} onClick={copy} data-testid="reveal-copy">
              {formatMessage(isCopied ? messages.copied : messages.copy)}
            </Button>
            <Button
              ref={closeButton}
              size="sm"
              variant="ghost"
              iconOnly
              icon={<X />}
              aria-label={formatMessage(messages.close)}
              onClick={onClose}
              data-testid="reveal-close"
            />
          </header>
          <div
            data-testid="reveal-body"
            className={cn(
              'min-h-0 overflow-y-auto px-4 py-3 leading-[1.65] wrap-anywhere whitespace-pre-wrap',
              mono ? typeScale.mono : typeScale.body,
              'leading-[1.65]',
            )}
          >
            {text}
          </div>
        </DialogLayer>
      </DialogPortal>
    </Dialog>
  )
}
