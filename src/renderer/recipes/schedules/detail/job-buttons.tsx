import Eye from 'lucide-react/icons/eye'
import Pause from 'lucide-react/icons/pause'
import Pencil from 'lucide-react/icons/pencil'
import Play from 'lucide-react/icons/play'
import Square from 'lucide-react/icons/square'
import Zap from 'lucide-react/icons/zap'
import { useIntl } from 'react-intl'
import type { ScheduleJob } from '../../../../shared/protocol/schedules.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { scheduleDetailViewMessages as messages } from './messages.ts'
import type { ScheduleDetail } from './use-schedule-detail.ts'

export function JobButtons({ detail, onEdit }: { detail: ScheduleDetail; onEdit: (job: ScheduleJob) => void }) {
  const { formatMessage } = useIntl()
  const { isBusy, isRunning } = detail
  const job = detail.job.data
  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" icon={<Zap />} disabled={isBusy || isRunning} onClick={detail.runNow}>
          {formatMessage(messages.runScheduleNow)}
        </Button>
        {job && !isRunning && (
          <>
            <Button icon={<Pencil />} disabled={isBusy} onClick={() => onEdit(job)}>
              {formatMessage(messages.editSchedule)}
            </Button>
            <Button icon={job.paused ? <Play /> : <Pause />} disabled={isBusy} onClick={detail.togglePause}>
              {formatMessage(job.paused ? messages.unpauseSchedule : messages.pauseSchedule)}
            </Button>
          </>
        )}
        {isRunning && (
          <>
            <Button icon={<Eye />} disabled={isBusy} onClick={detail.inspect}>
              {formatMessage(messages.inspectRunningJob)}
            </Button>
            <Button variant="destructive" icon={<Square />} disabled={isBusy} onClick={detail.kill}>
              {formatMessage(messages.killRunningJob)}
            </Button>
          </>
        )}
      </div>
      {isRunning && <p className={typeScale.meta}>{formatMessage(messages.cannotModifyRunning)}</p>}
      {job?.paused && <p className={typeScale.meta}>{formatMessage(messages.pausedWarning)}</p>}
    </>
  )
}
