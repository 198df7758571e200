import { useIntl } from 'react-intl'
import type { VevevTickRecord } from '../../../../shared/agent-desk/desk-records.ts'
import { RelativeTime } from '../../../foundation/kit/relative-time.tsx'
import { surfaces, tabularNums, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { SessionRunningPill } from '../../../foundation/session-activity/session-pills.tsx'
import { sidebarRowClass, sidebarRowSelectedClass } from '../../../foundation/sidebar/sidebar-kit.tsx'
import { vevevWorkSectionMessages as messages } from './messages.ts'

export function TickRow({
  record,
  isCurrent,
  isRunning,
  onOpen,
}: {
  record: VevevTickRecord
  isCurrent: boolean
  isRunning: boolean
  onOpen: () => void
}) {
  const { formatMessage } = useIntl()
  const { tick, summary, outcome, started_at, ended_at } = record
  const name = formatMessage(messages.tick, { n: tick })
  const time = ended_at ?? started_at
  return (
    <button
      type="button"
      data-testid={`tick-row-${tick}`}
      title={summary || name}
      aria-current={isCurrent || undefined}
      onClick={onOpen}
      className={cn(sidebarRowClass, isCurrent ? cn(sidebarRowSelectedClass, surfaces.selectedRing) : surfaces.hover)}
    >
      <span className={cn('shrink-0', tabularNums)}>{name}</span>
      <span className={cn('min-w-0 flex-1 truncate', typeScale.meta)}>
        {[outcome, summary].filter(Boolean).join(' · ')}
      </span>
      {isRunning && started_at ? (
        <SessionRunningPill since={started_at} />
      ) : (
        time && (
          <span className={cn('shrink-0', typeScale.meta)}>
            <RelativeTime time={time} />
          </span>
        )
      )}
    </button>
  )
}
