import { defineMessages } from '../../../i18n/define-messages.ts'

export const needsYouMessages = defineMessages({
  title: { id: 'needsYouCard.title', defaultMessage: 'Needs you' },
  extensionTitle: { id: 'needsYouCard.extensionTitle', defaultMessage: 'An extension needs information' },
  position: { id: 'needsYouCard.position', defaultMessage: '{index} of {total}' },
  recommended: { id: 'needsYouCard.recommended', defaultMessage: 'Recommended' },
  options: { id: 'needsYouCard.options', defaultMessage: 'Or pick' },
  placeholder: { id: 'needsYouCard.placeholder', defaultMessage: 'Or type your own answer…' },
  answer: { id: 'needsYouCard.answer', defaultMessage: 'Answer' },
  dismiss: { id: 'needsYouCard.dismiss', defaultMessage: 'Dismiss' },
  busyQueues: {
    id: 'needsYouCard.busyQueues',
    defaultMessage: 'Vesk is working — an answer you give now waits and is sent when this turn ends.',
  },
  queued: { id: 'needsYouCard.queued', defaultMessage: 'Queued · answers when this turn ends' },
  queuedChip: { id: 'needsYouCard.queuedChip', defaultMessage: 'Queued' },
  sending: { id: 'needsYouCard.sending', defaultMessage: 'Sending your answer…' },
  cancelQueued: { id: 'needsYouCard.cancelQueued', defaultMessage: 'Cancel' },
  stack: {
    id: 'needsYouCard.stack',
    defaultMessage: 'Needs you · {count, plural, one {# question} other {# questions}}',
  },
  stackQueued: { id: 'needsYouCard.stackQueued', defaultMessage: '{count} queued' },
  unsentClosed: {
    id: 'needsYouCard.unsentClosed',
    defaultMessage: 'Not sent — this question was closed before your queued answer could go.',
  },
  unsentFailed: {
    id: 'needsYouCard.unsentFailed',
    defaultMessage: 'Not sent — your queued answer could not be saved: {error}',
  },
  unsentAnswer: { id: 'needsYouCard.unsentAnswer', defaultMessage: 'Your answer: {answer}' },
  closeNotice: { id: 'needsYouCard.closeNotice', defaultMessage: 'Close this notice' },
  failed: { id: 'needsYouCard.failed', defaultMessage: 'Could not save that: {error}' },
})
