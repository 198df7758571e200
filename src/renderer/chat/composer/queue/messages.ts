import { defineMessages } from '../../../../i18n/define-messages.ts'

export const messageQueueMessages = defineMessages({
  paused: { id: 'messageQueue.paused', defaultMessage: 'Paused' },
  next: { id: 'messageQueue.next', defaultMessage: 'Next' },
  sendNow: { id: 'messageQueue.sendNow', defaultMessage: 'Send this message now' },
  expandQueue: { id: 'messageQueue.expandQueue', defaultMessage: 'Expand queue' },
  queuePausedCompact: {
    id: 'messageQueue.queuePausedCompact',
    defaultMessage: 'Queue paused - click "Send" or add new message to resume',
  },
  queuePaused: { id: 'messageQueue.queuePaused', defaultMessage: 'Queue Paused' },
  messageQueue: { id: 'messageQueue.messageQueue', defaultMessage: 'Message Queue' },
  messageCount: {
    id: 'messageQueue.messageCount',
    defaultMessage: '{count, plural, one {# message} other {# messages}} {status}',
  },
  waiting: { id: 'messageQueue.waiting', defaultMessage: 'waiting' },
  queued: { id: 'messageQueue.queued', defaultMessage: 'queued' },
  clearAll: { id: 'messageQueue.clearAll', defaultMessage: 'Clear All' },
  collapseQueue: { id: 'messageQueue.collapseQueue', defaultMessage: 'Collapse queue' },
  queuePausedExpanded: {
    id: 'messageQueue.queuePausedExpanded',
    defaultMessage: 'Queue paused by interruption. Use "Send Now" or add a new message to resume.',
  },
  queueHeldBack: {
    id: 'messageQueue.queueHeldBack',
    defaultMessage: 'Queue paused because an answer was cut short. Use "Send Now" or add a new message to resume.',
  },
  save: { id: 'messageQueue.save', defaultMessage: 'Save' },
  cancel: { id: 'messageQueue.cancel', defaultMessage: 'Cancel' },
  clickToEdit: { id: 'messageQueue.clickToEdit', defaultMessage: '{content} (Click to edit)' },
  cannotSendWhileEditing: { id: 'messageQueue.cannotSendWhileEditing', defaultMessage: 'Cannot send while editing' },
  removeFromQueue: { id: 'messageQueue.removeFromQueue', defaultMessage: 'Remove this message from queue' },
  dragToReorder: { id: 'messageQueue.dragToReorder', defaultMessage: 'Drag messages to reorder priority' },
  afterCompacting: { id: 'messageQueue.afterCompacting', defaultMessage: 'Sends right after compacting' },
  attachmentsLost: {
    id: 'messageQueue.attachmentsLost',
    defaultMessage: '{count, plural, one {# attachment} other {# attachments}} lost',
  },
})

export const queuedLoopMessages = defineMessages({
  queuedSteers: { id: 'loops.queue.queuedSteers', defaultMessage: 'Queued · Send now steers tick {n}' },
  sendNowSteers: { id: 'loops.queue.sendNowSteers', defaultMessage: 'Send now — this steers tick {n}' },
})
