import Bug from 'lucide-react/icons/bug'
import CircleCheck from 'lucide-react/icons/circle-check'
import MailOpen from 'lucide-react/icons/mail-open'
import X from 'lucide-react/icons/x'
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { MAKER_CONTACT_EMAIL } from '../../../shared/addresses.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { DialogClose, DialogFooter, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { ModalDialog } from '../../foundation/kit/modal-dialog.tsx'
import { fontWeight, radii, surfaces, toneFill, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { CommunityButton } from './community-button.tsx'
import { diagnosticsModalMessages, reportProblemMessages as messages } from './messages.ts'
import { ReportForm, type ReportOutcome } from './report-form.tsx'

/** The dialog for reporting a problem. Only mounted while it is open, so that each report starts empty. */
export default function ReportProblemDialog({
  isOpen,
  onClose,
  sessionId,
}: {
  isOpen: boolean
  onClose: () => void
  sessionId?: string
}) {
  const { formatMessage } = useIntl()
  const [end, setEnd] = useState<ReportOutcome>()
  const description = useRef<HTMLTextAreaElement>(null)
  return (
    <ModalDialog
      open={isOpen}
      onClose={onClose}
      data-testid="report-problem-dialog"
      panelClassName={cn(
        'flex max-h-[calc(100dvh-2rem)] w-[560px] flex-col gap-4 p-6',
        surfaces.overlay,
        typeScale.body,
      )}
      onOpenAutoFocus={(event) => {
        event.preventDefault()
        description.current?.focus()
      }}
    >
      <div className="flex items-start gap-3">
        <span className={cn('flex size-10 shrink-0 items-center justify-center', toneFill.accent, radii.card)}>
          <Bug aria-hidden className="size-5" />
        </span>
        <div className="min-w-0 flex-1">
          <DialogTitle>{formatMessage(diagnosticsModalMessages.reportProblem)}</DialogTitle>
          <p className={cn('wrap-anywhere', typeScale.meta)}>
            {formatMessage(messages.goesTo, { email: MAKER_CONTACT_EMAIL })}
          </p>
        </div>
        <DialogClose asChild>
          <Button
            variant="ghost"
            iconOnly
            icon={<X />}
            aria-label={formatMessage(messages.close)}
            className="-mt-2 -mr-2"
          />
        </DialogClose>
      </div>
      {end ? (
        <ReportResult end={end} onDone={onClose} />
      ) : (
        <ReportForm sessionId={sessionId} descriptionRef={description} onEnd={setEnd} />
      )}
    </ModalDialog>
  )
}

function ReportResult({ end, onDone }: { end: ReportOutcome; onDone: () => void }) {
  const { formatMessage } = useIntl()
  const [Icon, testId, email] =
    end.by === 'sent'
      ? ([CircleCheck, 'report-problem-sent', end.email] as const)
      : ([MailOpen, 'report-problem-mailed', MAKER_CONTACT_EMAIL] as const)
  return (
    <>
      <div role="status" data-testid={testId} className={cn('flex gap-3 p-4', surfaces.inset, radii.card)}>
        <Icon aria-hidden className={cn('size-5 shrink-0', toneText.ok)} />
        <div className="flex min-w-0 flex-col gap-1 wrap-anywhere">
          <p className={cn(typeScale.h2, fontWeight.semibold)}>{formatMessage(messages[`${end.by}Title`])}</p>
          <p className={typeScale.bodyMuted}>{formatMessage(messages[`${end.by}Body`], { email })}</p>
        </div>
      </div>
      <DialogFooter>
        <CommunityButton />
        <Button autoFocus variant="primary" onClick={onDone}>
          {formatMessage(messages.done)}
        </Button>
      </DialogFooter>
    </>
  )
}
