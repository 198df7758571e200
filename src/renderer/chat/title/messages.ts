import { defineMessages } from '../../../i18n/define-messages.ts'

export const sessionActionsMessages = defineMessages({
  actionsLabel: { id: 'sessionActionsHeader.actionsLabel', defaultMessage: 'Session actions' },
  renameSession: { id: 'sessionActionsHeader.renameSession', defaultMessage: 'Rename session' },
  duplicateSession: { id: 'sessionActionsHeader.duplicateSession', defaultMessage: 'Duplicate session' },
  viewJson: { id: 'sessionActionsHeader.viewJson', defaultMessage: 'View session JSON' },
  renameTitle: { id: 'sessionActionsHeader.renameTitle', defaultMessage: 'Rename Session' },
  renamePlaceholder: { id: 'sessionActionsHeader.renamePlaceholder', defaultMessage: 'Enter session name' },
  cancel: { id: 'sessionActionsHeader.cancel', defaultMessage: 'Cancel' },
  save: { id: 'sessionActionsHeader.save', defaultMessage: 'Save' },
  saving: { id: 'sessionActionsHeader.saving', defaultMessage: 'Saving...' },
  renamed: { id: 'sessionActionsHeader.renamed', defaultMessage: 'Session renamed' },
  renameFailed: { id: 'sessionActionsHeader.renameFailed', defaultMessage: 'Failed to rename session: {error}' },
  duplicated: { id: 'sessionActionsHeader.duplicated', defaultMessage: 'Session duplicated' },
  duplicateFailed: {
    id: 'sessionActionsHeader.duplicateFailed',
    defaultMessage: 'Failed to duplicate session: {error}',
  },
  jsonTitle: { id: 'sessionActionsHeader.jsonTitle', defaultMessage: 'Session JSON' },
  loadingJson: { id: 'sessionActionsHeader.loadingJson', defaultMessage: 'Loading JSON...' },
  jsonFailed: { id: 'sessionActionsHeader.jsonFailed', defaultMessage: 'Failed to load session JSON: {error}' },
  close: { id: 'sessionActionsHeader.close', defaultMessage: 'Close' },
  copyJson: { id: 'sessionActionsHeader.copyJson', defaultMessage: 'Copy JSON' },
  copiedJson: { id: 'sessionActionsHeader.copiedJson', defaultMessage: 'Session JSON copied' },
  fullTextTitle: { id: 'sessionActionsHeader.fullTextTitle', defaultMessage: 'Text value' },
  copyText: { id: 'sessionActionsHeader.copyText', defaultMessage: 'Copy text' },
  copiedText: { id: 'sessionActionsHeader.copiedText', defaultMessage: 'Text copied' },
})

export const windowTitleMessages = defineMessages({
  withState: { id: 'windowTitle.withState', defaultMessage: '{session} — {state}' },
  running: { id: 'windowTitle.running', defaultMessage: 'Running' },
})
