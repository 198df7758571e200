import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ScheduleJob } from '../../../shared/protocol/schedules.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import {
  createSchedule,
  deleteSchedule,
  listSchedules,
  updateSchedule,
} from '../../engine/schedules/schedules-client.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { logged } from '../../stores/logged.ts'
import type { ScheduleRequest } from './editor/schedule-modal.tsx'
import { chooseJobFolder, jobActions } from './job-actions.ts'
import { schedulesViewMessages as messages } from './messages.ts'

const REFRESH_EVERY_MS = 15_000
const UNREAD = 'An unknown error occurred while fetching schedules.'

export type ScheduleListState = ReturnType<typeof useScheduleList>

/** The jobs and what is being done to them. While the list is shown, it is kept up to date. */
export function useScheduleList(isShown: boolean) {
  const { formatMessage } = useIntl()
  const list = useRead(isShown ? ['schedules'] : null, () => logged(listSchedules(), UNREAD), {
    every: REFRESH_EVERY_MS,
    what: 'the schedules',
    keepsEarlier: true,
  })
  const { again } = list
  const unread = list.error === undefined ? undefined : errorText(list.error, UNREAD)
  /** Why something was not done. There is time to read it, whenever the jobs are read again. */
  const [failure, setError] = useState<string>()
  useEffect(() => {
    if (failure === undefined) return
    const timer = setTimeout(() => setError(undefined), REFRESH_EVERY_MS)
    return () => clearTimeout(timer)
  }, [failure])

  const [busyIds, setBusyIds] = useState<readonly string[]>([])
  const [isSaving, setSaving] = useState(false)
  const [isRefreshing, setRefreshing] = useState(false)

  const actions = jobActions({
    paused: (id) => [formatMessage(messages.schedulePaused), formatMessage(messages.schedulePausedMsg, { id })],
    unpaused: (id) => [formatMessage(messages.scheduleUnpaused), formatMessage(messages.scheduleUnpausedMsg, { id })],
    updated: (id) => [formatMessage(messages.scheduleUpdated), formatMessage(messages.scheduleUpdatedMsg, { id })],
    killedTitle: formatMessage(messages.jobKilled),
    inspectionTitle: formatMessage(messages.jobInspection),
    nothingToInspect: formatMessage(messages.inspectNoInfo),
  })

  type Work = (id: string) => Promise<unknown>
  const onJob = (work: Work, unknownFailure: string, errorTitle?: string) => async (id: string) => {
    setBusyIds((ids) => [...ids, id])
    setError(undefined)
    try {
      await work(id)
    } catch (failure) {
      const fallback = `${unknownFailure} "${id}".`
      console.error(fallback, failure)
      setError(errorText(failure, fallback))
      if (errorTitle) toastError(errorTitle, errorText(failure, fallback))
    } finally {
      setBusyIds((ids) => ids.filter((other) => other !== id))
    }
  }
  const thenRead = (work: Work) => (id: string) => work(id).then(again)

  return {
    jobs: list.data ?? [],
    error: failure ?? unread,
    setError,
    isLoading: !list.isRead || isRefreshing,
    isSaving,
    isRefreshing,
    isBusy: (id: string) => isSaving || busyIds.includes(id),
    pause: onJob(thenRead(actions.pause), 'Unknown error pausing', formatMessage(messages.pauseError)),
    unpause: onJob(thenRead(actions.unpause), 'Unknown error unpausing', formatMessage(messages.unpauseError)),
    kill: onJob(thenRead(actions.kill), 'Unknown error killing job', formatMessage(messages.killError)),
    inspect: onJob(actions.inspect, 'Unknown error inspecting job', formatMessage(messages.inspectError)),
    remove: onJob(thenRead(deleteSchedule), 'Unknown error removing schedule'),

    async chooseFolder(job: ScheduleJob) {
      const folder = await chooseJobFolder(job.workingDir)
      if (!folder) return
      const move = thenRead((id) => updateSchedule(id, job.cron, folder))
      await onJob(move, 'Unknown error choosing the folder of', formatMessage(messages.folderError))(job.id)
    },

    async refresh() {
      setRefreshing(true)
      setError(undefined)
      await again()
      setRefreshing(false)
    },

    /** Answers what went wrong, if anything did. */
    async save(request: ScheduleRequest, edited?: ScheduleJob): Promise<string | undefined> {
      setSaving(true)
      try {
        if ('recipe' in request) await createSchedule(request)
        else if (edited) await actions.update(edited, request)
        await again()
        return undefined
      } catch (failure) {
        console.error('Failed to save schedule:', failure)
        return errorText(failure, 'Unknown error saving schedule.')
      } finally {
        setSaving(false)
      }
    },
  }
}
