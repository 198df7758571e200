import type { RunningJobInfo, ScheduleJob } from '../../../shared/protocol/schedules.ts'
import { isRecipeTrusted } from '../../engine/recipes/recipe-trust.ts'
import { parseRecipeText } from '../../engine/recipes/recipes-client.ts'
import { startsFolder } from '../../engine/recipes/shown-recipe.ts'
import {
  inspectRunningJob,
  killRunningJob,
  pauseSchedule,
  unpauseSchedule,
  updateSchedule,
} from '../../engine/schedules/schedules-client.ts'
import { toastSuccess } from '../../foundation/toast/toast.ts'

/** What can be changed of a job. */
export interface ScheduleEdit {
  cron: string
  /** Without one the job keeps its own. */
  workingDir?: string
}

type Notice = [title: string, message: string]

/** The list and the detail view do the same to a job, and tell of it in words of their own. */
interface JobNotices {
  paused: (id: string) => Notice
  unpaused: (id: string) => Notice
  updated: (id: string) => Notice
  killedTitle: string
  inspectionTitle: string
  nothingToInspect: string
}

function inspectionText({ sessionId, runningDurationSeconds: seconds }: RunningJobInfo): string | undefined {
  if (!sessionId) return undefined
  return `Session: ${sessionId}\nRunning for: ${seconds ? `${Math.floor(seconds / 60)}m ${seconds % 60}s` : 'Unknown'}`
}

/** Each calls the engine and shows the notice of its success. A failure is the caller's to tell. */
export const jobActions = (notices: JobNotices) => ({
  async pause(id: string) {
    await pauseSchedule(id)
    toastSuccess(...notices.paused(id))
  },
  async unpause(id: string) {
    await unpauseSchedule(id)
    toastSuccess(...notices.unpaused(id))
  },
  async kill(id: string) {
    toastSuccess(notices.killedTitle, (await killRunningJob(id)).message)
  },
  async inspect(id: string) {
    toastSuccess(notices.inspectionTitle, inspectionText(await inspectRunningJob(id)) ?? notices.nothingToInspect)
  },
  async update({ id }: ScheduleJob, { cron, workingDir }: ScheduleEdit) {
    await updateSchedule(id, cron, workingDir)
    toastSuccess(...notices.updated(id))
  },
})

/** The folder that the person chooses, if any. */
export async function chooseJobFolder(startAt?: string | null): Promise<string | undefined> {
  const { canceled, filePaths } = await window.desktopBridge.directoryChooser(startAt || undefined)
  return canceled ? undefined : filePaths[0]
}

/** A recipe may start a program of the folder in which it runs. In another folder that is another program. */
export async function isJobTrustedIn(folder: string, { source, workingDir }: ScheduleJob): Promise<boolean> {
  if (folder === workingDir) return true
  const { file, found } = await window.desktopBridge.readFile(source)
  // Without a recipe the job runs nothing, and says so.
  const recipe = found ? await parseRecipeText(file).catch(() => undefined) : undefined
  return !recipe || !startsFolder(recipe) || isRecipeTrusted({ recipe, folder })
}
