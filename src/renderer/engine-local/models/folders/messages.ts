import { defineMessages } from '../../../../i18n/define-messages.ts'

export const folderMessages = defineMessages({
  settingsUnread: { id: 'mlxModels.settingsUnread', defaultMessage: 'The engine settings could not be read.' },
  folderUnread: { id: 'mlxModels.folderUnread', defaultMessage: 'Can’t read: {reason}' },
  editFolder: { id: 'mlxModels.editFolder', defaultMessage: 'Edit' },
  freeSpace: { id: 'mlxModels.freeSpace', defaultMessage: 'Free space on the models volume' },
  spaceLeft: { id: 'mlxModels.spaceLeft', defaultMessage: '<b>{free} free</b> of {total}' },
  folderPath: { id: 'mlxModels.folderPath', defaultMessage: 'Models folder path' },
  folderSaveFailed: { id: 'mlxModels.folderSaveFailed', defaultMessage: 'Save failed' },
  folderCancel: { id: 'mlxModels.folderCancel', defaultMessage: 'Cancel' },
  folderSave: { id: 'mlxModels.folderSave', defaultMessage: 'Save' },
  folderTitle: { id: 'mlxModels.folderTitle', defaultMessage: 'Models folder' },
  folderDescription: {
    id: 'mlxModels.folderDescription',
    defaultMessage: 'One directory for everything: Hugging Face downloads land here and mounts read from here.',
  },
})
