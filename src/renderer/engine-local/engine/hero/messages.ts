import { defineMessages } from '../../../../i18n/define-messages.ts'

export const modelsFolderMessages = defineMessages({
  folderUnread: { id: 'mlxEngineView.folderUnread', defaultMessage: 'The models folder could not be read: {error}' },
  folderReading: { id: 'mlxEngineView.folderReading', defaultMessage: 'Reading the models folder…' },
  pickModel: { id: 'mlxEngineView.pickModel', defaultMessage: 'Pick a model to mount' },
  folderEmpty: { id: 'mlxEngineView.folderEmpty', defaultMessage: 'No models in the models folder yet' },
  folderSlow: {
    id: 'mlxEngineView.folderSlow',
    defaultMessage: 'Still reading {folders} (slow to answer); models show here as it answers',
  },
  folderSlowNote: {
    id: 'mlxEngineView.folderSlowNote',
    defaultMessage:
      'Still reading {folders} ({seconds} s so far, often a slow network share). You can pick from the rest now; the list fills in as it answers.',
  },
  folderLastRead: { id: 'mlxEngineView.folderLastRead', defaultMessage: 'Its models are shown as last read.' },
  folderFailed: { id: 'mlxEngineView.folderFailed', defaultMessage: 'Could not read {folder}: {error}.' },
  folderNoReason: { id: 'mlxEngineView.folderNoReason', defaultMessage: 'no reason given' },
})
