import { defineMessages } from '../../../../i18n/define-messages.ts'

export const contextWindowMessages = defineMessages({
  liveTitle: {
    id: 'contextWindowIndicator.liveTitle',
    defaultMessage: '{context} tokens of context + {live} being written now, of a {limit}-token window',
  },
  windowUnknown: { id: 'contextWindowIndicator.windowUnknown', defaultMessage: 'used · window unknown' },
  windowUnknownTitle: {
    id: 'contextWindowIndicator.windowUnknownTitle',
    defaultMessage:
      '{context} tokens of context. The node that answered this chat’s last turn did not report its context window.',
  },
})

export const alertBoxMessages = defineMessages({
  autoCompactAt: { id: 'alertBox.autoCompactAt', defaultMessage: 'Auto compact at' },
  autoCompactReserve: {
    id: 'alertBox.autoCompactReserve',
    defaultMessage: 'Auto compact near full (not before {floor}%)',
  },
  autoCompactReserveHint: {
    id: 'alertBox.autoCompactReserveHint',
    defaultMessage:
      'No percentage is set, so Vesk compacts when the context leaves only enough room for the next answer and one tool result, and never before {floor}%. Set a percentage to compact at a fixed point instead.',
  },
  failedToSaveThreshold: { id: 'alertBox.failedToSaveThreshold', defaultMessage: 'Couldn’t save: {error}' },
  context: { id: 'alertBox.context', defaultMessage: 'Context · {current} of {total} tokens · {percent}%' },
  contextUnknown: { id: 'alertBox.contextUnknown', defaultMessage: 'Context · {current} tokens' },
  editThreshold: { id: 'alertBox.editThreshold', defaultMessage: 'Change when Vesk compacts' },
  saveThreshold: { id: 'alertBox.saveThreshold', defaultMessage: 'Save' },
})
