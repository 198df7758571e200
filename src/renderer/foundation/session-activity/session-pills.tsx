import CircleAlert from 'lucide-react/icons/circle-alert'
import Hand from 'lucide-react/icons/hand'
import Repeat from 'lucide-react/icons/repeat'
import { useIntl } from 'react-intl'
import type { LoopStatus } from '../../../shared/protocol/loops.ts'
import { formatAge } from '../../../shared/time/durations.ts'
import { backgroundWorkLabel, backgroundWorkShortLabel } from '../../engine-client/activity/background-work.ts'
import type { BackgroundWorkKind } from '../../engine-client/activity/session-activity.ts'
import { SessionPill } from '../kit/session-pill.tsx'
import { useCurrentTime } from '../kit/use-current-time.ts'
import { phaseFill, tabularNums, toneFill } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { loopingPillText } from './looping-pill-text.ts'
import { sessionActivityMessages as messages } from './messages.ts'

interface PillProps {
  className?: string
}

export const PillDot = ({ live }: { live?: boolean }) => (
  <span className={cn('mx-px size-1.5 rounded-full bg-current', live && 'animate-qv-live')} />
)

export function SessionRunningPill({ since, className }: PillProps & { since: string }) {
  const { formatMessage } = useIntl()
  const elapsed = formatAge(since, useCurrentTime())
  return (
    <SessionPill
      testId="session-running-pill"
      fill={phaseFill.writing}
      icon={<PillDot live />}
      label={formatMessage(messages.runningLabel, { elapsed })}
      className={cn(tabularNums, className)}
    >
      {formatMessage(messages.running, { elapsed })}
    </SessionPill>
  )
}

export function SessionBackgroundPill({ kind, className }: PillProps & { kind: BackgroundWorkKind }) {
  const intl = useIntl()
  return (
    <SessionPill
      testId="session-background-pill"
      data-work={kind}
      fill={toneFill.secondary}
      icon={<PillDot />}
      label={intl.formatMessage(messages.backgroundLabel, { work: backgroundWorkLabel(intl, kind) })}
      className={className}
    >
      {backgroundWorkShortLabel(intl, kind)}
    </SessionPill>
  )
}

export function SessionLoopingPill({
  status,
  nextTickAt,
  error,
  className,
}: PillProps & { status?: LoopStatus; nextTickAt?: string; error?: string }) {
  const pill = loopingPillText(useIntl(), status, nextTickAt, error)
  if (!pill) return null
  return (
    <SessionPill
      testId="session-looping-pill"
      data-loop={error === undefined ? status : 'unreadable'}
      fill={toneFill[pill.tone]}
      icon={<Repeat />}
      label={pill.label}
      className={className}
    >
      {pill.text}
    </SessionPill>
  )
}

export function SessionNeedsYouPill({ count, className }: PillProps & { count: number }) {
  const { formatMessage } = useIntl()
  return (
    <SessionPill
      testId="session-needs-you-pill"
      fill={toneFill.warn}
      icon={<Hand />}
      label={formatMessage(messages.needsYouLabel, { count })}
      className={className}
    >
      {count > 1 ? formatMessage(messages.needsYouCount, { count }) : formatMessage(messages.needsYou)}
    </SessionPill>
  )
}

export function SessionFailedPill({ reason, className }: PillProps & { reason?: string }) {
  const { formatMessage } = useIntl()
  return (
    <SessionPill
      testId="session-failed-pill"
      fill={toneFill.err}
      icon={<CircleAlert />}
      label={reason ? formatMessage(messages.failedLabel, { reason }) : formatMessage(messages.failedLabelBare)}
      className={className}
    >
      {formatMessage(messages.failed)}
    </SessionPill>
  )
}
