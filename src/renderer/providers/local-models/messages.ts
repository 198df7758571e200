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

export const modelSettingsMessages = defineMessages<{
  loadingSettings: NoValues
  readFailed: { error: string }
  saveFailed: NoValues
  saving: NoValues
  reset: NoValues
  resetToDefaults: NoValues
  contextAndGeneration: NoValues
  contextSize: NoValues
  contextSizeDescription: NoValues
  maxOutputTokens: NoValues
  maxOutputTokensDescription: NoValues
  samplingStrategy: NoValues
  temperature: NoValues
  topK: NoValues
  topP: NoValues
  minP: NoValues
  seed: NoValues
  tauTargetEntropy: NoValues
  etaLearningRate: NoValues
  repetitionPenalty: NoValues
  repeatPenalty: NoValues
  repeatPenaltyDescription: NoValues
  repeatWindow: NoValues
  repeatWindowDescription: NoValues
  frequencyPenalty: NoValues
  frequencyPenaltyDescription: NoValues
  presencePenalty: NoValues
  presencePenaltyDescription: NoValues
  performance: NoValues
  batchSize: NoValues
  batchSizeDescription: NoValues
  gpuLayers: NoValues
  gpuLayersDescription: NoValues
  threads: NoValues
  threadsDescription: NoValues
  lockModelInRam: NoValues
  lockModelInRamDescription: NoValues
  flashAttention: NoValues
  flashAttentionDescription: NoValues
  toolCalling: NoValues
  toolCallingDescription: NoValues
  toolCallingAuto: NoValues
  toolCallingForceNative: NoValues
  toolCallingForceEmulated: NoValues
  chatTemplate: NoValues
  chatTemplateDescription: NoValues
  chatTemplateEmbedded: NoValues
  chatTemplateBuiltin: NoValues
  chatTemplateCustomInline: NoValues
  builtinChatTemplate: NoValues
  builtinChatTemplateDescription: NoValues
  customChatTemplate: NoValues
  customChatTemplateDescription: NoValues
}>({
  loadingSettings: { id: 'modelSettingsPanel.loadingSettings', defaultMessage: 'Loading settings...' },
  readFailed: { id: 'modelSettingsPanel.readFailed', defaultMessage: 'Could not read the settings: {error}' },
  saveFailed: { id: 'modelSettingsPanel.saveFailed', defaultMessage: 'Could not save the settings' },
  saving: { id: 'modelSettingsPanel.saving', defaultMessage: 'Saving...' },
  reset: { id: 'modelSettingsPanel.reset', defaultMessage: 'Reset' },
  resetToDefaults: { id: 'modelSettingsPanel.resetToDefaults', defaultMessage: 'Reset to defaults' },
  contextAndGeneration: { id: 'modelSettingsPanel.contextAndGeneration', defaultMessage: 'Context & Generation' },
  contextSize: { id: 'modelSettingsPanel.contextSize', defaultMessage: 'Context size' },
  contextSizeDescription: {
    id: 'modelSettingsPanel.contextSizeDescription',
    defaultMessage: 'Max context window (0 = model default)',
  },
  maxOutputTokens: { id: 'modelSettingsPanel.maxOutputTokens', defaultMessage: 'Max output tokens' },
  maxOutputTokensDescription: {
    id: 'modelSettingsPanel.maxOutputTokensDescription',
    defaultMessage: 'Cap on generated tokens',
  },
  samplingStrategy: { id: 'modelSettingsPanel.samplingStrategy', defaultMessage: 'Sampling Strategy' },
  temperature: { id: 'modelSettingsPanel.temperature', defaultMessage: 'Temperature' },
  topK: { id: 'modelSettingsPanel.topK', defaultMessage: 'Top K' },
  topP: { id: 'modelSettingsPanel.topP', defaultMessage: 'Top P' },
  minP: { id: 'modelSettingsPanel.minP', defaultMessage: 'Min P' },
  seed: { id: 'modelSettingsPanel.seed', defaultMessage: 'Seed' },
  tauTargetEntropy: { id: 'modelSettingsPanel.tauTargetEntropy', defaultMessage: 'Tau (target entropy)' },
  etaLearningRate: { id: 'modelSettingsPanel.etaLearningRate', defaultMessage: 'Eta (learning rate)' },
  repetitionPenalty: { id: 'modelSettingsPanel.repetitionPenalty', defaultMessage: 'Repetition Penalty' },
  repeatPenalty: { id: 'modelSettingsPanel.repeatPenalty', defaultMessage: 'Repeat penalty' },
  repeatPenaltyDescription: { id: 'modelSettingsPanel.repeatPenaltyDescription', defaultMessage: '1.0 = off' },
  repeatWindow: { id: 'modelSettingsPanel.repeatWindow', defaultMessage: 'Repeat window' },
  repeatWindowDescription: { id: 'modelSettingsPanel.repeatWindowDescription', defaultMessage: 'Tokens to look back' },
  frequencyPenalty: { id: 'modelSettingsPanel.frequencyPenalty', defaultMessage: 'Frequency penalty' },
  frequencyPenaltyDescription: { id: 'modelSettingsPanel.frequencyPenaltyDescription', defaultMessage: '0.0 = off' },
  presencePenalty: { id: 'modelSettingsPanel.presencePenalty', defaultMessage: 'Presence penalty' },
  presencePenaltyDescription: { id: 'modelSettingsPanel.presencePenaltyDescription', defaultMessage: '0.0 = off' },
  performance: { id: 'modelSettingsPanel.performance', defaultMessage: 'Performance' },
  batchSize: { id: 'modelSettingsPanel.batchSize', defaultMessage: 'Batch size' },
  batchSizeDescription: { id: 'modelSettingsPanel.batchSizeDescription', defaultMessage: 'Prompt processing batch' },
  gpuLayers: { id: 'modelSettingsPanel.gpuLayers', defaultMessage: 'GPU layers' },
  gpuLayersDescription: { id: 'modelSettingsPanel.gpuLayersDescription', defaultMessage: 'Layers to offload to GPU' },
  threads: { id: 'modelSettingsPanel.threads', defaultMessage: 'Threads' },
  threadsDescription: { id: 'modelSettingsPanel.threadsDescription', defaultMessage: 'CPU threads for generation' },
  lockModelInRam: { id: 'modelSettingsPanel.lockModelInRam', defaultMessage: 'Lock model in RAM (mlock)' },
  lockModelInRamDescription: {
    id: 'modelSettingsPanel.lockModelInRamDescription',
    defaultMessage: 'Prevent model from being swapped to disk',
  },
  flashAttention: { id: 'modelSettingsPanel.flashAttention', defaultMessage: 'Flash attention' },
  flashAttentionDescription: {
    id: 'modelSettingsPanel.flashAttentionDescription',
    defaultMessage: 'Enable flash attention optimization',
  },
  toolCalling: { id: 'modelSettingsPanel.toolCalling', defaultMessage: 'Tool calling' },
  toolCallingDescription: {
    id: 'modelSettingsPanel.toolCallingDescription',
    defaultMessage: 'Choose how local models select native or emulated tool calling',
  },
  toolCallingAuto: { id: 'modelSettingsPanel.toolCallingAuto', defaultMessage: 'Auto' },
  toolCallingForceNative: { id: 'modelSettingsPanel.toolCallingForceNative', defaultMessage: 'Force native' },
  toolCallingForceEmulated: { id: 'modelSettingsPanel.toolCallingForceEmulated', defaultMessage: 'Force emulated' },
  chatTemplate: { id: 'modelSettingsPanel.chatTemplate', defaultMessage: 'Chat template' },
  chatTemplateDescription: {
    id: 'modelSettingsPanel.chatTemplateDescription',
    defaultMessage: 'Use embedded GGUF metadata, a llama.cpp built-in template, or inline Jinja',
  },
  chatTemplateEmbedded: { id: 'modelSettingsPanel.chatTemplateEmbedded', defaultMessage: 'Embedded' },
  chatTemplateBuiltin: { id: 'modelSettingsPanel.chatTemplateBuiltin', defaultMessage: 'Built-in' },
  chatTemplateCustomInline: { id: 'modelSettingsPanel.chatTemplateCustomInline', defaultMessage: 'Custom inline' },
  builtinChatTemplate: { id: 'modelSettingsPanel.builtinChatTemplate', defaultMessage: 'Built-in template' },
  builtinChatTemplateDescription: {
    id: 'modelSettingsPanel.builtinChatTemplateDescription',
    defaultMessage: 'Select a llama.cpp built-in template name',
  },
  customChatTemplate: { id: 'modelSettingsPanel.customChatTemplate', defaultMessage: 'Custom chat template' },
  customChatTemplateDescription: {
    id: 'modelSettingsPanel.customChatTemplateDescription',
    defaultMessage: 'Paste the full Jinja chat template source',
  },
})
