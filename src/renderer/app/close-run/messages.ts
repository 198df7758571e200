import { defineMessages } from '../../../i18n/define-messages.ts'

export const confirmCloseRunMessages = defineMessages({
  title: { id: 'confirmCloseRun.title', defaultMessage: 'A swarm run is live in this window' },
  turnTitle: { id: 'confirmCloseRun.turnTitle', defaultMessage: 'A chat in this window is still answering' },
  body: {
    id: 'confirmCloseRun.body',
    defaultMessage:
      "Closing this window stops the run: the window's backend is released and the swarm engine under it is signalled to exit.",
  },
  turnBody: {
    id: 'confirmCloseRun.turnBody',
    defaultMessage:
      'Closing this window stops the answer: the chat was sent from this window, and its reply ends where it is.',
  },
  keepRunning: { id: 'confirmCloseRun.keepRunning', defaultMessage: 'Keep running' },
  keepAnswering: { id: 'confirmCloseRun.keepAnswering', defaultMessage: 'Keep answering' },
  stopAndClose: { id: 'confirmCloseRun.stopAndClose', defaultMessage: 'Stop run and close' },
  stopAnswerAndClose: { id: 'confirmCloseRun.stopAnswerAndClose', defaultMessage: 'Stop the answer and close' },
  stopping: { id: 'confirmCloseRun.stopping', defaultMessage: 'Stopping the run…' },
  stoppingAnswer: { id: 'confirmCloseRun.stoppingAnswer', defaultMessage: 'Stopping the answer…' },
  runLine: { id: 'confirmCloseRun.runLine', defaultMessage: 'Run {runId} in {runDir}' },
  turnLine: { id: 'confirmCloseRun.turnLine', defaultMessage: 'Chat: {name}' },
  warning: { id: 'confirmCloseRun.warning', defaultMessage: 'Warning' },
  workTitle: { id: 'confirmCloseRun.workTitle', defaultMessage: 'Vesk is still working' },
  workBody: {
    id: 'confirmCloseRun.workBody',
    defaultMessage:
      '{way, select, reload {Reloading this window} quit {Quitting Vesk} other {Closing this window}} interrupts this work:',
  },
  stopWork: {
    id: 'confirmCloseRun.stopWork',
    defaultMessage: '{way, select, reload {Stop and reload} quit {Stop and quit} other {Stop and close}}',
  },
  unsavedBody: {
    id: 'confirmCloseRun.unsavedBody',
    defaultMessage:
      '{way, select, reload {Reloading this window} quit {Quitting Vesk} other {Closing this window}} discards unsaved changes in:',
  },
  unsavedToo: {
    id: 'confirmCloseRun.unsavedToo',
    defaultMessage: 'It also discards unsaved changes in:',
  },
  discard: {
    id: 'confirmCloseRun.discard',
    defaultMessage: '{way, select, reload {Discard and reload} quit {Discard and quit} other {Discard and close}}',
  },
  keepAll: { id: 'confirmCloseRun.keepAll', defaultMessage: 'Keep everything' },
  publicationLine: { id: 'confirmCloseRun.publicationLine', defaultMessage: 'Publishing: {title}' },
  stoppingWork: { id: 'confirmCloseRun.stoppingWork', defaultMessage: 'Stopping…' },
})
