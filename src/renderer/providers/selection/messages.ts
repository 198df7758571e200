import { defineMessages } from '../../../i18n/define-messages.ts'

export const providerSettingsMessages = defineMessages({
  configurationSettings: {
    id: 'providerSettings.configurationSettings',
    defaultMessage: 'Provider Configuration Settings',
  },
  loadingProviders: { id: 'providerSettings.loadingProviders', defaultMessage: 'Loading providers...' },
  loadFailed: { id: 'providerSettings.loadFailed', defaultMessage: 'Could not load the providers' },
  retry: { id: 'providerSettings.retry', defaultMessage: 'Try again' },
})

export const providerGridMessages = defineMessages({
  addProvider: { id: 'providerGrid.addProvider', defaultMessage: 'Add Provider' },
  fromTemplateOrManual: { id: 'providerGrid.fromTemplateOrManual', defaultMessage: 'From template or manual setup' },
  editProvider: { id: 'providerGrid.editProvider', defaultMessage: 'Edit  Provider' },
  configureProvider: { id: 'providerGrid.configureProvider', defaultMessage: 'Configure  Provider' },
  addProviderTitle: { id: 'providerGrid.addProviderTitle', defaultMessage: 'Add  Provider' },
  chooseModel: { id: 'providerGrid.chooseModel', defaultMessage: 'Choose Model' },
  readFailed: { id: 'providerGrid.readFailed', defaultMessage: 'Could not open {name}' },
})

export const providerCardMessages = defineMessages({
  noMetadata: { id: 'providerCard.noMetadata', defaultMessage: 'ProviderCard error: No metadata provided' },
  unknownProvider: { id: 'providerCard.unknownProvider', defaultMessage: 'Unknown Provider' },
  notRunning: { id: 'providerCard.notRunning', defaultMessage: 'Not running' },
  notRunningText: {
    id: 'providerCard.notRunningText',
    defaultMessage: 'Nothing is running at {origin} yet. Start the local server, then recheck connections.',
  },
})

export const cardButtonsMessages = defineMessages({
  configure: { id: 'cardButtons.configure', defaultMessage: 'Configure' },
})

export const defaultCardButtonsMessages = defineMessages({
  configureSettings: { id: 'defaultCardButtons.configureSettings', defaultMessage: 'Configure {name} settings' },
  editSettings: { id: 'defaultCardButtons.editSettings', defaultMessage: 'Edit {name} settings' },
})

export const stringUtilsMessages = defineMessages({
  configuredProvider: { id: 'stringUtils.configuredProvider', defaultMessage: '{name} provider is configured' },
})
