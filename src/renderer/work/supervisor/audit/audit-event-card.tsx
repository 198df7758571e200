import { memo, useState } from 'react'
import { useIntl } from 'react-intl'
import type { AuditClass } from '../../../../shared/supervisor/audit.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { Disclosure } from '../../../foundation/kit/disclosure.tsx'
import { ScrollBox } from '../../../foundation/kit/scroll-box.tsx'
import { radii, surfaces, type Tone, tabularNums, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { auditActorLabel } from '../actor-label.ts'
import { formatLocalDateTime } from '../local-time.ts'
import { auditEventLine } from './audit-event-line.ts'
import { auditMessages as messages } from './messages.ts'
import type { ClassifiedEvent } from './use-supervisor-audit.ts'

const tones: Record<AuditClass, Tone> = {
  denial: 'err',
  override: 'warn',
  guard: 'err',
  steer: 'accent',
  takeover: 'secondary',
  person: 'ok',
}

export const AuditEventCard = memo(function AuditEventCard({ event }: { event: ClassifiedEvent }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const { text, reason } = auditEventLine(intl, event)
  return (
    <li
      data-testid="supervisor-audit-row"
      data-clear-of-chrome="true"
      data-kind={event.kind}
      data-class={event.class}
      className={cn('flex flex-col gap-1 px-4 pt-3 pb-1.5', surfaces.card)}
    >
      <div className={cn('flex flex-wrap items-center gap-x-3 gap-y-1', typeScale.meta)}>
        <Chip tone={tones[event.class]}>{formatMessage(messages[`class.${event.class}`])}</Chip>
        <span>{formatMessage(messages.byActor, { who: auditActorLabel(intl, event.actor) })}</span>
        {event.wake && <span>{formatMessage(messages.wake)}</span>}
        <span className="ml-auto flex min-w-0 items-center gap-3">
          {event.jobId !== null && (
            <span title={event.jobId} className="max-w-48 min-w-0 truncate font-mono">
              {event.jobId}
            </span>
          )}
          <span
            className={cn('shrink-0', tabularNums)}
          >{`#${event.seq} · ${formatLocalDateTime(intl, event.at)}`}</span>
        </span>
      </div>
      <p
        data-testid="supervisor-audit-line"
        title={reason === null ? text : `${text} · ${reason}`}
        className={cn('truncate', typeScale.body)}
      >
        {text}
        {reason !== null && <span className="text-qv-ink-3"> · {reason}</span>}
      </p>
      <EventDetails event={event} />
    </li>
  )
})

/** Shows the details of an event. They are only rendered once the user opens them, because most are never opened. */
function EventDetails({ event }: { event: ClassifiedEvent }) {
  const title = useIntl().formatMessage(messages.details)
  const [isOpen, setOpen] = useState(false)
  return (
    <Disclosure
      variant="plain"
      testId="supervisor-audit-details"
      title={<span className={typeScale.meta}>{title}</span>}
      open={isOpen}
      onOpenChange={setOpen}
      className="-ml-1"
    >
      {isOpen && (
        <div className="flex flex-col gap-1.5 pb-2 pl-1">
          <span className={cn(typeScale.mono, 'text-qv-ink-3')}>{event.kind}</span>
          <ScrollBox
            as="pre"
            aria-label={title}
            className={cn('max-h-64 px-3 py-2', typeScale.mono, surfaces.inset, radii.control)}
          >
            {JSON.stringify(event.data, null, 2)}
          </ScrollBox>
        </div>
      )}
    </Disclosure>
  )
}
