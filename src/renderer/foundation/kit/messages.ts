import { defineMessages } from '../../../i18n/define-messages.ts'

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
  copy: { id: 'dialog.copy', defaultMessage: 'Copy' },
  copied: { id: 'dialog.copied', defaultMessage: 'Copied' },
})

export const notesMessages = defineMessages({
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

export const stoppedTurnMessages = defineMessages({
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

export const discardChangesMessages = defineMessages({
  title: { id: 'discardChanges.title', defaultMessage: 'Discard unsaved changes?' },
  message: { id: 'discardChanges.message', defaultMessage: 'Your changes will be lost.' },
  discard: { id: 'discardChanges.discard', defaultMessage: 'Discard' },
  keep: { id: 'discardChanges.keep', defaultMessage: 'Keep editing' },
})

export const backButtonMessages = defineMessages({
  back: { id: 'backButton.back', defaultMessage: 'Back' },
})

export const settingMessages = defineMessages({
  readFailed: { id: 'mlxRestoreSettings.readFailed', defaultMessage: 'Could not read this setting: {reason}' },
  saveFailed: { id: 'mlxRestoreSettings.saveFailed', defaultMessage: 'Could not save this setting: {reason}' },
  changedElsewhere: {
    id: 'settings.changedElsewhere',
    defaultMessage: 'This was changed elsewhere while you had it open. Save again to overwrite it with your version.',
  },
  ignored: { id: 'settings.ignored', defaultMessage: 'This engine ignores this setting.' },
})

export const weightStepperMessages = defineMessages({
  weight: { id: 'swarmSettings.weight', defaultMessage: 'weight' },
  lessWork: { id: 'swarmSettings.lessWork', defaultMessage: 'Less work ({label})' },
  moreWork: { id: 'swarmSettings.moreWork', defaultMessage: 'More work ({label})' },
})
