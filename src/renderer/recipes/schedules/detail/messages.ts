import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const scheduleDetailViewMessages = defineMessages<{
  scheduleNotFound: NoValues
  noScheduleId: NoValues
  scheduleDetails: NoValues
  viewingScheduleId: { id: string }
  scheduleInformation: NoValues
  loadingSchedule: NoValues
  errorPrefix: { error: string }
  currentlyRunning: NoValues
  paused: NoValues
  scheduleLabel: NoValues
  cronExpression: NoValues
  recipeSource: NoValues
  folder: NoValues
  noFolder: NoValues
  lastRun: NoValues
  currentSession: NoValues
  processStarted: NoValues
  actions: NoValues
  runScheduleNow: NoValues
  editSchedule: NoValues
  unpauseSchedule: NoValues
  pauseSchedule: NoValues
  inspectRunningJob: NoValues
  killRunningJob: NoValues
  cannotModifyRunning: NoValues
  pausedWarning: NoValues
  recentSessions: NoValues
  loadingSessions: NoValues
  noSessions: NoValues
  sessionId: { id: string }
  created: { date: string }
  messages: { count: number }
  dir: { path: string }
  idLabel: NoValues
  scheduleNotFoundError: NoValues
  scheduleCompleted: NoValues
  completedSession: { sessionId: string }
  runScheduleError: NoValues
  scheduleUnpaused: NoValues
  unpausedMsg: { id: string }
  schedulePaused: NoValues
  pausedMsg: { id: string }
  pauseUnpauseError: NoValues
  jobKilled: NoValues
  killJobError: NoValues
  jobInspection: NoValues
  inspectNoInfo: NoValues
  inspectJobError: NoValues
  scheduleUpdated: NoValues
  updatedMsg: { id: string }
  updateScheduleError: NoValues
}>({
  scheduleNotFound: { id: 'scheduleDetailView.scheduleNotFound', defaultMessage: 'Schedule Not Found' },
  noScheduleId: {
    id: 'scheduleDetailView.noScheduleId',
    defaultMessage: 'No schedule ID provided. Return to schedules list.',
  },
  scheduleDetails: { id: 'scheduleDetailView.scheduleDetails', defaultMessage: 'Schedule Details' },
  viewingScheduleId: { id: 'scheduleDetailView.viewingScheduleId', defaultMessage: 'Viewing Schedule ID: {id}' },
  scheduleInformation: { id: 'scheduleDetailView.scheduleInformation', defaultMessage: 'Schedule Information' },
  loadingSchedule: { id: 'scheduleDetailView.loadingSchedule', defaultMessage: 'Loading schedule...' },
  errorPrefix: { id: 'scheduleDetailView.errorPrefix', defaultMessage: 'Error: {error}' },
  currentlyRunning: { id: 'scheduleDetailView.currentlyRunning', defaultMessage: 'Currently Running' },
  paused: { id: 'scheduleDetailView.paused', defaultMessage: 'Paused' },
  scheduleLabel: { id: 'scheduleDetailView.scheduleLabel', defaultMessage: 'Schedule:' },
  cronExpression: { id: 'scheduleDetailView.cronExpression', defaultMessage: 'Cron Expression:' },
  recipeSource: { id: 'scheduleDetailView.recipeSource', defaultMessage: 'Recipe Source:' },
  folder: { id: 'scheduleDetailView.folder', defaultMessage: 'Runs in folder:' },
  noFolder: {
    id: 'scheduleDetailView.noFolder',
    defaultMessage: 'none. This schedule does not run until you choose its folder (Edit Schedule).',
  },
  lastRun: { id: 'scheduleDetailView.lastRun', defaultMessage: 'Last Run:' },
  currentSession: { id: 'scheduleDetailView.currentSession', defaultMessage: 'Current Session:' },
  processStarted: { id: 'scheduleDetailView.processStarted', defaultMessage: 'Process Started:' },
  actions: { id: 'scheduleDetailView.actions', defaultMessage: 'Actions' },
  runScheduleNow: { id: 'scheduleDetailView.runScheduleNow', defaultMessage: 'Run Schedule Now' },
  editSchedule: { id: 'scheduleDetailView.editSchedule', defaultMessage: 'Edit Schedule' },
  unpauseSchedule: { id: 'scheduleDetailView.unpauseSchedule', defaultMessage: 'Unpause Schedule' },
  pauseSchedule: { id: 'scheduleDetailView.pauseSchedule', defaultMessage: 'Pause Schedule' },
  inspectRunningJob: { id: 'scheduleDetailView.inspectRunningJob', defaultMessage: 'Inspect Running Job' },
  killRunningJob: { id: 'scheduleDetailView.killRunningJob', defaultMessage: 'Kill Running Job' },
  cannotModifyRunning: {
    id: 'scheduleDetailView.cannotModifyRunning',
    defaultMessage: "Cannot trigger or modify a schedule while it's already running.",
  },
  pausedWarning: {
    id: 'scheduleDetailView.pausedWarning',
    defaultMessage:
      'This schedule is paused and will not run automatically. Use "Run Schedule Now" to trigger it manually or unpause to resume automatic execution.',
  },
  recentSessions: { id: 'scheduleDetailView.recentSessions', defaultMessage: 'Recent Sessions' },
  loadingSessions: { id: 'scheduleDetailView.loadingSessions', defaultMessage: 'Loading sessions...' },
  noSessions: { id: 'scheduleDetailView.noSessions', defaultMessage: 'No sessions found for this schedule.' },
  sessionId: { id: 'scheduleDetailView.sessionId', defaultMessage: 'Session ID: {id}' },
  created: { id: 'scheduleDetailView.created', defaultMessage: 'Created: {date}' },
  messages: { id: 'scheduleDetailView.messages', defaultMessage: 'Messages: {count}' },
  dir: { id: 'scheduleDetailView.dir', defaultMessage: 'Dir: {path}' },
  idLabel: { id: 'scheduleDetailView.idLabel', defaultMessage: 'ID:' },
  scheduleNotFoundError: { id: 'scheduleDetailView.scheduleNotFoundError', defaultMessage: 'Schedule not found' },
  scheduleCompleted: { id: 'scheduleDetailView.scheduleCompleted', defaultMessage: 'Run completed' },
  completedSession: { id: 'scheduleDetailView.completedSession', defaultMessage: 'Session: {sessionId}' },
  runScheduleError: { id: 'scheduleDetailView.runScheduleError', defaultMessage: 'Run Schedule Error' },
  scheduleUnpaused: { id: 'scheduleDetailView.scheduleUnpaused', defaultMessage: 'Schedule Unpaused' },
  unpausedMsg: { id: 'scheduleDetailView.unpausedMsg', defaultMessage: 'Unpaused "{id}"' },
  schedulePaused: { id: 'scheduleDetailView.schedulePaused', defaultMessage: 'Schedule Paused' },
  pausedMsg: { id: 'scheduleDetailView.pausedMsg', defaultMessage: 'Paused "{id}"' },
  pauseUnpauseError: { id: 'scheduleDetailView.pauseUnpauseError', defaultMessage: 'Pause/Unpause Error' },
  jobKilled: { id: 'scheduleDetailView.jobKilled', defaultMessage: 'Job Killed' },
  killJobError: { id: 'scheduleDetailView.killJobError', defaultMessage: 'Kill Job Error' },
  jobInspection: { id: 'scheduleDetailView.jobInspection', defaultMessage: 'Job Inspection' },
  inspectNoInfo: { id: 'scheduleDetailView.inspectNoInfo', defaultMessage: 'No detailed information available' },
  inspectJobError: { id: 'scheduleDetailView.inspectJobError', defaultMessage: 'Inspect Job Error' },
  scheduleUpdated: { id: 'scheduleDetailView.scheduleUpdated', defaultMessage: 'Schedule Updated' },
  updatedMsg: { id: 'scheduleDetailView.updatedMsg', defaultMessage: 'Updated "{id}"' },
  updateScheduleError: { id: 'scheduleDetailView.updateScheduleError', defaultMessage: 'Update Schedule Error' },
})
