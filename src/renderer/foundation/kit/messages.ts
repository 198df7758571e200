import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const confirmationModalMessages = defineMessages({
  processing: { id: 'confirmationModal.processing', defaultMessage: 'Processing...' },
  defaultConfirm: { id: 'confirmationModal.defaultConfirm', defaultMessage: 'Yes' },
  defaultCancel: { id: 'confirmationModal.defaultCancel', defaultMessage: 'No' },
})

export const noticeDialogMessages = defineMessages({
  ok: { id: 'noticeDialog.ok', defaultMessage: 'OK' },
})

export const dialogMessages = defineMessages({
  close: { id: 'dialog.close', defaultMessage: 'Close' },
})

export const notesMessages = defineMessages<{ chip: NoValues; chipLabel: { count: number; from: string } }>({
  chip: { id: 'notes.chip', defaultMessage: 'Note' },
  chipLabel: {
    id: 'notes.chipLabel',
    defaultMessage:
      '{count, plural, one {A note from "{from}" is waiting in this chat} other {# notes are waiting in this chat}}',
  },
})

export const sessionActivityMessages = defineMessages({
  stopped: { id: 'sessionActivity.stopped', defaultMessage: 'Stopped' },
})

export const stoppedTurnMessages = defineMessages<{
  withTokens: { elapsed: string; tokens: string }
  nothingWritten: { elapsed: string }
  uncounted: { elapsed: string }
  seconds: { seconds: number }
  minutes: { minutes: number }
  hours: { hours: number; minutes: number }
}>({
  withTokens: {
    id: 'stoppedTurn.withTokens',
    defaultMessage: 'You stopped this answer after {elapsed} · {tokens} tokens',
  },
  nothingWritten: {
    id: 'stoppedTurn.nothingWritten',
    defaultMessage: 'You stopped this answer after {elapsed}, before the model wrote anything',
  },
  uncounted: { id: 'stoppedTurn.uncounted', defaultMessage: 'You stopped this answer after {elapsed}' },
  seconds: { id: 'stoppedTurn.seconds', defaultMessage: '{seconds} s' },
  minutes: { id: 'stoppedTurn.minutes', defaultMessage: '{minutes} min' },
  hours: { id: 'stoppedTurn.hours', defaultMessage: '{hours} h {minutes} min' },
})
