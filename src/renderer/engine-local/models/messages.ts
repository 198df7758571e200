import { defineMessages } from '../../../i18n/define-messages.ts'

export const modelsViewMessages = defineMessages({
  onYourMacs: { id: 'mlxModels.onYourMacs', defaultMessage: 'On your Macs' },
  view: { id: 'mlxModels.view', defaultMessage: 'Models view' },
  folders: { id: 'mlxModels.folders', defaultMessage: 'Models folders' },
  foldersNote: {
    id: 'mlxModels.foldersNote',
    defaultMessage:
      'One folder per Mac, used by downloads, copies and loads alike; the bar is the free space on its volume.',
  },
})
