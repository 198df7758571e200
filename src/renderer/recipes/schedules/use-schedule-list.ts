import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ScheduleJob } from '../../../shared/protocol/schedules.ts'
import {
  createSchedule,
  deleteSchedule,
  listSchedules,
  updateSchedule,
} from '../../engine/schedules/schedules-client.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { useLoaded } from '../use-loaded.ts'
import type { ScheduleRequest } from './editor/schedule-modal.tsx'
import { chooseJobFolder, jobActions } from './job-actions.ts'
import { schedulesViewMessages as messages } from './messages.ts'

const REFRESH_EVERY_MS = 15_000

export type ScheduleListState = ReturnType<typeof useScheduleList>

/** The jobs and what is being done to them. While the list is shown and nothing is done, it is kept up to date. */
export function useScheduleList(isShown: boolean) {
  const { formatMessage } = useIntl()
  const list = useLoaded(listSchedules, 'An unknown error occurred while fetching schedules.')
  const { load, loadQuietly, setError } = list
  const [busyIds, setBusyIds] = useState<readonly string[]>([])
  const [isSaving, setSaving] = useState(false)
  const [isRefreshing, setRefreshing] = useState(false)

  useEffect(() => {
    if (isShown) void load()
  }, [isShown, load])

  const isIdle = isShown && !list.isLoading && !isSaving && busyIds.length === 0
  useEffect(() => {
    if (!isIdle) return
    let isOver = false
    const refresh = async () => {
      await loadQuietly()
      if (!isOver) timer = setTimeout(refresh, REFRESH_EVERY_MS)
    }
    let timer = setTimeout(refresh, REFRESH_EVERY_MS)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [isIdle, loadQuietly])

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
  const thenLoad = (work: Work) => (id: string) => work(id).then(load)

  return {
    jobs: list.value ?? [],
    error: list.error,
    setError,
    isLoading: list.isLoading,
    isSaving,
    isRefreshing,
    isBusy: (id: string) => isSaving || busyIds.includes(id),
    pause: onJob(thenLoad(actions.pause), 'Unknown error pausing', formatMessage(messages.pauseError)),
    unpause: onJob(thenLoad(actions.unpause), 'Unknown error unpausing', formatMessage(messages.unpauseError)),
    kill: onJob(thenLoad(actions.kill), 'Unknown error killing job', formatMessage(messages.killError)),
    inspect: onJob(actions.inspect, 'Unknown error inspecting job', formatMessage(messages.inspectError)),
    remove: onJob(thenLoad(deleteSchedule), 'Unknown error removing schedule'),

    async chooseFolder(job: ScheduleJob) {
      const folder = await chooseJobFolder(job.workingDir)
      if (!folder) return
      const move = thenLoad((id) => updateSchedule(id, job.cron, folder))
      await onJob(move, 'Unknown error choosing the folder of', formatMessage(messages.folderError))(job.id)
    },

    async refresh() {
      setRefreshing(true)
      await load()
      setRefreshing(false)
    },

    /** Answers what went wrong, if anything did. */
    async save(request: ScheduleRequest, edited?: ScheduleJob): Promise<string | undefined> {
      setSaving(true)
      try {
        if ('recipe' in request) await createSchedule(request)
        else if (edited) await actions.update(edited, request)
        await load()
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
