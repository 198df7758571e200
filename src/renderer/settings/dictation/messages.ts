import { defineMessages } from '../../../i18n/define-messages.ts'

export const dictationSettingsMessages = defineMessages({
  voiceDictationProvider: {
    id: 'dictationSettings.voiceDictationProvider',
    defaultMessage: 'Voice Dictation Provider',
  },
  chooseVoiceConversion: {
    id: 'dictationSettings.chooseVoiceConversion',
    defaultMessage: 'Choose how voice is converted to text',
  },
  disabled: { id: 'dictationSettings.disabled', defaultMessage: 'Disabled' },
  notConfigured: { id: 'dictationSettings.notConfigured', defaultMessage: '(not configured)' },
  configureApiKey: {
    id: 'dictationSettings.configureApiKey',
    defaultMessage: 'Configure the API key in <b>{settingsPath}</b>',
  },
  configuredIn: { id: 'dictationSettings.configuredIn', defaultMessage: '✓ Configured in {settingsPath}' },
  apiKey: { id: 'dictationSettings.apiKey', defaultMessage: 'API Key' },
  requiredForTranscription: {
    id: 'dictationSettings.requiredForTranscription',
    defaultMessage: 'Required for transcription',
  },
  configured: { id: 'dictationSettings.configured', defaultMessage: '(Configured)' },
  updateApiKey: { id: 'dictationSettings.updateApiKey', defaultMessage: 'Update API Key' },
  addApiKey: { id: 'dictationSettings.addApiKey', defaultMessage: 'Add API Key' },
  removeApiKey: { id: 'dictationSettings.removeApiKey', defaultMessage: 'Remove API Key' },
  enterApiKey: { id: 'dictationSettings.enterApiKey', defaultMessage: 'Enter your API key' },
  save: { id: 'dictationSettings.save', defaultMessage: 'Save' },
  cancel: { id: 'dictationSettings.cancel', defaultMessage: 'Cancel' },
})

export const localModelManagerMessages = defineMessages({
  gpuAcceleration: {
    id: 'localModelManager.gpuAcceleration',
    defaultMessage:
      'Supports GPU acceleration (CUDA for NVIDIA, Metal for Apple Silicon). GPU features must be enabled at build time for hardware acceleration.',
  },
  recommended: { id: 'localModelManager.recommended', defaultMessage: 'Recommended' },
  active: { id: 'localModelManager.active', defaultMessage: 'Active' },
  recommendedForHardware: {
    id: 'localModelManager.recommendedForHardware',
    defaultMessage: 'Recommended for your hardware',
  },
  downloaded: { id: 'localModelManager.downloaded', defaultMessage: 'Downloaded' },
  download: { id: 'localModelManager.download', defaultMessage: 'Download' },
  deleteConfirmTitle: { id: 'localModelManager.deleteConfirmTitle', defaultMessage: 'Delete {model}?' },
  deleteButton: { id: 'localModelManager.deleteButton', defaultMessage: 'Delete' },
  cancel: { id: 'localModelManager.cancel', defaultMessage: 'Cancel' },
  deleteConfirm: {
    id: 'localModelManager.deleteConfirm',
    defaultMessage: 'Delete this model? You can re-download it later.',
  },
  showRecommendedOnly: { id: 'localModelManager.showRecommendedOnly', defaultMessage: 'Show recommended only' },
  showAllModels: { id: 'localModelManager.showAllModels', defaultMessage: 'Show all models ({count} more)' },
  noModels: { id: 'localModelManager.noModels', defaultMessage: 'No models available' },
})

export const microphoneSelectorMessages = defineMessages({
  microphone: { id: 'microphoneSelector.microphone', defaultMessage: 'Microphone' },
  grantAccessDescription: {
    id: 'microphoneSelector.grantAccessDescription',
    defaultMessage: 'Grant access to see available microphones',
  },
  grantAccess: { id: 'microphoneSelector.grantAccess', defaultMessage: 'Grant Access' },
  chooseDescription: {
    id: 'microphoneSelector.chooseDescription',
    defaultMessage: 'Choose which microphone to use for dictation',
  },
  systemDefault: { id: 'microphoneSelector.systemDefault', defaultMessage: 'System Default' },
  selectedMicrophone: { id: 'microphoneSelector.selectedMicrophone', defaultMessage: 'Selected Microphone' },
  microphoneLabel: { id: 'microphoneSelector.microphoneLabel', defaultMessage: 'Microphone {index}' },
  stop: { id: 'microphoneSelector.stop', defaultMessage: 'Stop' },
  test: { id: 'microphoneSelector.test', defaultMessage: 'Test' },
  speakToTest: { id: 'microphoneSelector.speakToTest', defaultMessage: 'Speak to test your microphone ({seconds}s)' },
})
