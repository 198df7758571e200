import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const localModelPickerMessages = defineMessages<{
  checkingModels: NoValues
  failedToLoad: NoValues
  none: NoValues
  bestForMachine: NoValues
  ready: NoValues
  showOtherSizes: { count: number }
  hideOtherSizes: NoValues
  useModel: { modelId: string }
  downloadModel: { modelId: string; size: string }
  selectModel: NoValues
  failedToStartDownload: NoValues
  lostConnection: NoValues
  downloading: { modelId: string }
  startingDownload: NoValues
  cancelDownload: NoValues
  tryAgain: NoValues
  localModelsNote: NoValues
}>({
  checkingModels: { id: 'localModelPicker.checkingModels', defaultMessage: 'Checking available models...' },
  failedToLoad: {
    id: 'localModelPicker.failedToLoad',
    defaultMessage: 'Failed to load available models. Please try again.',
  },
  none: {
    id: 'localModelPicker.none',
    defaultMessage: 'I know no model that runs on this computer. Choose another way to think.',
  },
  bestForMachine: { id: 'localModelPicker.bestForMachine', defaultMessage: 'Best for your machine' },
  ready: { id: 'localModelPicker.ready', defaultMessage: 'Ready' },
  showOtherSizes: { id: 'localModelPicker.showOtherSizes', defaultMessage: 'Show {count} other sizes' },
  hideOtherSizes: { id: 'localModelPicker.hideOtherSizes', defaultMessage: 'Hide other sizes' },
  useModel: { id: 'localModelPicker.useModel', defaultMessage: 'Use {modelId}' },
  downloadModel: { id: 'localModelPicker.downloadModel', defaultMessage: 'Download {modelId} ({size})' },
  selectModel: { id: 'localModelPicker.selectModel', defaultMessage: 'Select a model' },
  failedToStartDownload: {
    id: 'localModelPicker.failedToStartDownload',
    defaultMessage: 'Failed to start download. Please try again.',
  },
  lostConnection: {
    id: 'localModelPicker.lostConnection',
    defaultMessage: 'Lost connection to download. Please try again.',
  },
  downloading: { id: 'localModelPicker.downloading', defaultMessage: 'Downloading {modelId}' },
  startingDownload: { id: 'localModelPicker.startingDownload', defaultMessage: 'Starting download...' },
  cancelDownload: { id: 'localModelPicker.cancelDownload', defaultMessage: 'Cancel Download' },
  tryAgain: { id: 'localModelPicker.tryAgain', defaultMessage: 'Try Again' },
  localModelsNote: {
    id: 'localModelPicker.localModelsNote',
    defaultMessage:
      'Local models keep everything on your machine for full privacy. Performance and context window size may vary compared to cloud providers depending on your hardware and model size.',
  },
})
