import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const modelsViewMessages = defineMessages<{
  onYourMacs: NoValues
  view: NoValues
  folders: NoValues
  foldersNote: NoValues
}>({
  onYourMacs: { id: 'mlxModels.onYourMacs', defaultMessage: 'On your Macs' },
  view: { id: 'mlxModels.view', defaultMessage: 'Models view' },
  folders: { id: 'mlxModels.folders', defaultMessage: 'Models folders' },
  foldersNote: {
    id: 'mlxModels.foldersNote',
    defaultMessage:
      'One folder per Mac, used by downloads, copies and loads alike; the bar is the free space on its volume.',
  },
})
