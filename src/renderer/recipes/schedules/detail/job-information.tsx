import { useIntl } from 'react-intl'
import type { ScheduleJob } from '../../../../shared/protocol/schedules.ts'
import { Panel } from '../../../foundation/kit/panel.tsx'
import { fontWeight, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { describeStoredCron } from '../../cron/describe-cron.ts'
import { formatScheduleDate } from '../format-schedule-date.ts'
import { PausedBadge, RunningBadge } from '../job-badges.tsx'
import { scheduleDetailViewMessages as messages } from './messages.ts'

export function JobInformation({ job, isRunning }: { job: ScheduleJob; isRunning: boolean }) {
  const { formatMessage } = useIntl()
  const { mono } = typeScale
  const header = (
    <div className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1 py-3">
      <h3 className={cn('min-w-0 wrap-anywhere', typeScale.h2, fontWeight.semibold)}>{job.id}</h3>
      {isRunning && <RunningBadge>{formatMessage(messages.currentlyRunning)}</RunningBadge>}
      {job.paused && <PausedBadge>{formatMessage(messages.paused)}</PausedBadge>}
    </div>
  )
  return (
    <Panel header={header}>
      <dl className="grid items-baseline gap-x-6 @md:grid-cols-[max-content_1fr] @md:gap-y-2">
        <InformationRow label={formatMessage(messages.scheduleLabel)} value={describeStoredCron(job.cron)} />
        <InformationRow label={formatMessage(messages.cronExpression)} value={job.cron} className={mono} />
        <InformationRow label={formatMessage(messages.recipeSource)} value={job.source} className={mono} />
        <InformationRow
          label={formatMessage(messages.folder)}
          value={job.workingDir || formatMessage(messages.noFolder)}
          className={job.workingDir ? mono : toneText.err}
        />
        <InformationRow label={formatMessage(messages.lastRun)} value={formatScheduleDate(job.lastRun)} />
        {job.currentlyRunning && job.currentSessionId && (
          <InformationRow
            label={formatMessage(messages.currentSession)}
            value={job.currentSessionId}
            className={mono}
          />
        )}
        {job.currentlyRunning && job.jobStartTime && (
          <InformationRow label={formatMessage(messages.processStarted)} value={formatScheduleDate(job.jobStartTime)} />
        )}
      </dl>
    </Panel>
  )
}

const InformationRow = ({ label, value, className }: { label: string; value: string; className?: string }) => (
  <>
    <dt className={cn('@max-md:not-first:mt-2', typeScale.meta)}>{label}</dt>
    <dd className={cn('min-w-0 wrap-anywhere', typeScale.body, className)}>{value}</dd>
  </>
)
