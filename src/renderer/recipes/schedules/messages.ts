import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const schedulesViewMessages = defineMessages<{
  running: NoValues
  paused: NoValues
  lastRun: { date: string }
  edit: NoValues
  resume: NoValues
  pause: NoValues
  inspect: NoValues
  kill: NoValues
  scheduler: NoValues
  refreshing: NoValues
  refresh: NoValues
  createSchedule: NoValues
  description: NoValues
  errorPrefix: { error: string }
  noSchedules: NoValues
  noSchedulesBody: NoValues
  scheduleUpdated: NoValues
  scheduleUpdatedMsg: { id: string }
  confirmDeleteTitle: NoValues
  remove: NoValues
  cancel: NoValues
  confirmDelete: { id: string }
  schedulePaused: NoValues
  schedulePausedMsg: { id: string }
  pauseError: NoValues
  scheduleUnpaused: NoValues
  scheduleUnpausedMsg: { id: string }
  unpauseError: NoValues
  jobKilled: NoValues
  killError: NoValues
  jobInspection: NoValues
  inspectNoInfo: NoValues
  inspectError: NoValues
  runsIn: { folder: string }
  noFolder: NoValues
  noFolderMsg: NoValues
  chooseFolder: NoValues
  folderError: NoValues
  runsWhileOpen: NoValues
}>({
  running: { id: 'schedulesView.running', defaultMessage: 'Running' },
  paused: { id: 'schedulesView.paused', defaultMessage: 'Paused' },
  lastRun: { id: 'schedulesView.lastRun', defaultMessage: 'Last run: {date}' },
  edit: { id: 'schedulesView.edit', defaultMessage: 'Edit' },
  resume: { id: 'schedulesView.resume', defaultMessage: 'Resume' },
  pause: { id: 'schedulesView.pause', defaultMessage: 'Pause' },
  inspect: { id: 'schedulesView.inspect', defaultMessage: 'Inspect' },
  kill: { id: 'schedulesView.kill', defaultMessage: 'Kill' },
  scheduler: { id: 'schedulesView.scheduler', defaultMessage: 'Scheduler' },
  refreshing: { id: 'schedulesView.refreshing', defaultMessage: 'Refreshing...' },
  refresh: { id: 'schedulesView.refresh', defaultMessage: 'Refresh' },
  createSchedule: { id: 'schedulesView.createSchedule', defaultMessage: 'Create schedule' },
  description: { id: 'schedulesView.description', defaultMessage: 'Recipes I run on a schedule you set.' },
  errorPrefix: { id: 'schedulesView.errorPrefix', defaultMessage: 'Error: {error}' },
  noSchedules: { id: 'schedulesView.noSchedules', defaultMessage: 'Nothing scheduled yet' },
  noSchedulesBody: {
    id: 'schedulesView.noSchedulesBody',
    defaultMessage: "Pick a recipe and a schedule, and I'll run it for you on time.",
  },
  scheduleUpdated: { id: 'schedulesView.scheduleUpdated', defaultMessage: 'Schedule Updated' },
  scheduleUpdatedMsg: {
    id: 'schedulesView.scheduleUpdatedMsg',
    defaultMessage: 'Successfully updated schedule "{id}"',
  },
  confirmDeleteTitle: { id: 'schedulesView.confirmDeleteTitle', defaultMessage: 'Remove schedule?' },
  remove: { id: 'schedulesView.remove', defaultMessage: 'Remove' },
  cancel: { id: 'schedulesView.cancel', defaultMessage: 'Cancel' },
  confirmDelete: {
    id: 'schedulesView.confirmDelete',
    defaultMessage: 'Remove schedule "{id}"? The recipe will be kept.',
  },
  schedulePaused: { id: 'schedulesView.schedulePaused', defaultMessage: 'Schedule Paused' },
  schedulePausedMsg: { id: 'schedulesView.schedulePausedMsg', defaultMessage: 'Successfully paused schedule "{id}"' },
  pauseError: { id: 'schedulesView.pauseError', defaultMessage: 'Pause Schedule Error' },
  scheduleUnpaused: { id: 'schedulesView.scheduleUnpaused', defaultMessage: 'Schedule Unpaused' },
  scheduleUnpausedMsg: {
    id: 'schedulesView.scheduleUnpausedMsg',
    defaultMessage: 'Successfully unpaused schedule "{id}"',
  },
  unpauseError: { id: 'schedulesView.unpauseError', defaultMessage: 'Unpause Schedule Error' },
  jobKilled: { id: 'schedulesView.jobKilled', defaultMessage: 'Job Killed' },
  killError: { id: 'schedulesView.killError', defaultMessage: 'Kill Job Error' },
  jobInspection: { id: 'schedulesView.jobInspection', defaultMessage: 'Job Inspection' },
  inspectNoInfo: {
    id: 'schedulesView.inspectNoInfo',
    defaultMessage: 'No detailed information available for this job',
  },
  inspectError: { id: 'schedulesView.inspectError', defaultMessage: 'Inspect Job Error' },
  runsIn: { id: 'schedulesView.runsIn', defaultMessage: 'Runs in {folder}' },
  noFolder: { id: 'schedulesView.noFolder', defaultMessage: 'No folder' },
  noFolderMsg: {
    id: 'schedulesView.noFolderMsg',
    defaultMessage:
      'This schedule was saved before schedules recorded a folder, so it does not run until you choose one.',
  },
  chooseFolder: { id: 'schedulesView.chooseFolder', defaultMessage: 'Choose folder' },
  folderError: { id: 'schedulesView.folderError', defaultMessage: 'Choose Folder Error' },
  runsWhileOpen: {
    id: 'schedulesView.runsWhileOpen',
    defaultMessage: 'The built-in engine runs schedules while a Vesk window is open.',
  },
})
