import { defineMessages } from '../../../../i18n/define-messages.ts'

export const recipeModelSelectorMessages = defineMessages({
  fetchError: {
    id: 'recipeModelSelector.fetchError',
    defaultMessage: 'Failed to fetch models. Please try again later.',
  },
  providerLabel: { id: 'recipeModelSelector.providerLabel', defaultMessage: 'Provider (optional)' },
  providerHint: {
    id: 'recipeModelSelector.providerHint',
    defaultMessage: 'Leave empty to use the default provider configured in settings',
  },
  selectProvider: { id: 'recipeModelSelector.selectProvider', defaultMessage: 'Select provider' },
  useDefaultProvider: { id: 'recipeModelSelector.useDefaultProvider', defaultMessage: 'Use default provider' },
  enterModelNotListed: { id: 'recipeModelSelector.enterModelNotListed', defaultMessage: 'Enter a model not listed...' },
  modelLabel: { id: 'recipeModelSelector.modelLabel', defaultMessage: 'Model (optional)' },
  backToModelList: { id: 'recipeModelSelector.backToModelList', defaultMessage: 'Back to model list' },
  modelHint: {
    id: 'recipeModelSelector.modelHint',
    defaultMessage: 'Leave empty to use the default model for the selected provider',
  },
  enterCustomModel: { id: 'recipeModelSelector.enterCustomModel', defaultMessage: 'Enter custom model name' },
  loadingModels: { id: 'recipeModelSelector.loadingModels', defaultMessage: 'Loading models…' },
  selectModel: { id: 'recipeModelSelector.selectModel', defaultMessage: 'Select a model' },
})

export const recipeExtensionSelectorMessages = defineMessages({
  label: { id: 'recipeExtensionSelector.label', defaultMessage: 'Extensions (optional)' },
  description: {
    id: 'recipeExtensionSelector.description',
    defaultMessage:
      'Select which extensions should be available when running this recipe. Leave empty to use default extensions.',
  },
  searchPlaceholder: { id: 'recipeExtensionSelector.searchPlaceholder', defaultMessage: 'Search extensions...' },
  extensionsSelected: {
    id: 'recipeExtensionSelector.extensionsSelected',
    defaultMessage: '{count, plural, one {# extension} other {# extensions}} selected',
  },
  noExtensionsFound: { id: 'recipeExtensionSelector.noExtensionsFound', defaultMessage: 'No extensions found' },
  noExtensionsAvailable: {
    id: 'recipeExtensionSelector.noExtensionsAvailable',
    defaultMessage: 'No extensions available',
  },
})
