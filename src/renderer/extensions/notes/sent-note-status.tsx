import Check from 'lucide-react/icons/check'
import Clock from 'lucide-react/icons/clock'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import X from 'lucide-react/icons/x'
import { type IntlShape, useIntl } from 'react-intl'
import type { NoteDraft } from '../../../shared/protocol/notes.ts'
import { focusComposer } from '../../chat/composer/focus-composer.ts'
import { notesMessages as messages } from '../../engine-client/activity/messages.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { surfaces, toneText } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { formatClockTime } from './format-clock-time.ts'

function sentNoteOutcome({ formatMessage }: IntlShape, { target, toQuery, outcome }: NoteDraft) {
  const name = target?.name ?? toQuery
  const warning = { Mark: TriangleAlert, color: toneText.warn }
  switch (outcome?.state) {
    case 'delivered': {
      const time = formatClockTime(outcome.at)
      return { Mark: Check, color: toneText.ok, text: formatMessage(messages.sentRead, { name, time }) }
    }
    case 'dismissed':
      return { ...warning, text: formatMessage(messages.sentDismissed, { name }) }
    case 'gone':
      return { ...warning, text: formatMessage(messages.sentGone, { name, reason: outcome.reason ?? '' }) }
    default:
      return { Mark: Clock, color: toneText.secondary, text: formatMessage(messages.sentWaiting, { name }) }
  }
}

/** Shows what happened to a note that was sent from this chat. */
export function SentNoteStatus({ draft, onClose }: { draft: NoteDraft; onClose: () => void }) {
  const intl = useIntl()
  const { Mark, color, text } = sentNoteOutcome(intl, draft)
  const label = intl.formatMessage(messages.sentClose)
  return (
    <div
      data-testid="note-sent-line"
      data-note-id={draft.id}
      data-outcome={draft.outcome?.state || 'waiting'}
      className={cn('flex items-center gap-2 py-1 pr-1 pl-3', surfaces.card)}
    >
      <Mark aria-hidden className={cn('size-4 shrink-0', color)} />
      <p role="status" className="min-w-0 flex-1 text-qv-body text-qv-ink-2 wrap-anywhere">
        {text}
      </p>
      <Button
        iconOnly
        size="sm"
        variant="ghost"
        icon={<X />}
        data-testid="note-sent-close"
        aria-label={label}
        title={label}
        onClick={() => {
          onClose()
          focusComposer()
        }}
      />
    </div>
  )
}
