import { defineMessages } from '../../../i18n/define-messages.ts'

export const switchModelModalMessages = defineMessages({
  title: { id: 'switchModelModal.title', defaultMessage: 'Switch models' },
  description: {
    id: 'switchModelModal.description',
    defaultMessage: 'Select a provider and model to use for your conversations.',
  },
  chooseModel: { id: 'switchModelModal.chooseModel', defaultMessage: 'Choose a model:' },
  recommended: { id: 'switchModelModal.recommended', defaultMessage: 'Recommended' },
  providerPlaceholder: { id: 'switchModelModal.providerPlaceholder', defaultMessage: 'Provider, type to search' },
  useOtherProvider: { id: 'switchModelModal.useOtherProvider', defaultMessage: 'Use other provider' },
  swarmChatHelper: {
    id: 'switchModelModal.swarmChatHelper',
    defaultMessage: 'chat — each turn goes to an idle node of your pool, or waits for one',
  },
  swarmBuildHelper: {
    id: 'switchModelModal.swarmBuildHelper',
    defaultMessage: 'plan and fan out a build across the pool',
  },
  swarmBuildLabel: { id: 'switchModelModal.swarmBuildLabel', defaultMessage: '{name} · Build' },
  localModelsTitle: {
    id: 'switchModelModal.localModelsTitle',
    defaultMessage: 'Local models need to be downloaded first',
  },
  localModelsDescription: {
    id: 'switchModelModal.localModelsDescription',
    defaultMessage: 'To use local inference, you need to download a model to your computer first.',
  },
  couldNotContactProvider: {
    id: 'switchModelModal.couldNotContactProvider',
    defaultMessage: 'Could not contact provider',
  },
  checkProviderConfig: {
    id: 'switchModelModal.checkProviderConfig',
    defaultMessage: 'Check your provider configuration in Providers',
  },
  loadingModels: { id: 'switchModelModal.loadingModels', defaultMessage: 'Loading models…' },
  selectModelPlaceholder: {
    id: 'switchModelModal.selectModelPlaceholder',
    defaultMessage: 'Select a model, type to search',
  },
  enterModelNotListed: { id: 'switchModelModal.enterModelNotListed', defaultMessage: 'Enter a model not listed...' },
  customModelName: { id: 'switchModelModal.customModelName', defaultMessage: 'Custom model name' },
  backToModelList: { id: 'switchModelModal.backToModelList', defaultMessage: 'Back to model list' },
  typeModelName: { id: 'switchModelModal.typeModelName', defaultMessage: 'Type model name here' },
  thinkingEffort: { id: 'switchModelModal.thinkingEffort', defaultMessage: 'Thinking Effort' },
  selectEffortLevel: { id: 'switchModelModal.selectEffortLevel', defaultMessage: 'Select effort level' },
  thinkingEffortOff: { id: 'switchModelModal.thinkingEffortOff', defaultMessage: 'Off - No extended thinking' },
  claudeEffortLow: {
    id: 'switchModelModal.claudeEffortLow',
    defaultMessage: 'Low - Minimal thinking, fastest responses',
  },
  claudeEffortMedium: { id: 'switchModelModal.claudeEffortMedium', defaultMessage: 'Medium - Moderate thinking' },
  claudeEffortHigh: { id: 'switchModelModal.claudeEffortHigh', defaultMessage: 'High - Deep reasoning (default)' },
  claudeEffortMax: { id: 'switchModelModal.claudeEffortMax', defaultMessage: 'Max - No constraints on thinking depth' },
  selectModel: { id: 'switchModelModal.selectModel', defaultMessage: 'Please select a model' },
  selectProvider: { id: 'switchModelModal.selectProvider', defaultMessage: 'Please select a provider' },
  selectOrEnterModel: { id: 'switchModelModal.selectOrEnterModel', defaultMessage: 'Please select or enter a model' },
  quickStartGuide: { id: 'switchModelModal.quickStartGuide', defaultMessage: 'Quick start guide' },
  cancel: { id: 'switchModelModal.cancel', defaultMessage: 'Cancel' },
  selectModelButton: { id: 'switchModelModal.selectModelButton', defaultMessage: 'Select model' },
  providersFailed: { id: 'switchModelModal.providersFailed', defaultMessage: 'Could not load the providers' },
  retry: { id: 'switchModelModal.retry', defaultMessage: 'Try again' },
})
