import { defineMessages } from '../../../../i18n/define-messages.ts'

export const configSettingsMessages = defineMessages({
  title: { id: 'configSettings.title', defaultMessage: 'Configuration' },
  description: { id: 'configSettings.description', defaultMessage: 'Edit your Vesk configuration settings' },
  descriptionWithProvider: {
    id: 'configSettings.descriptionWithProvider',
    defaultMessage: 'Edit your Vesk configuration settings (current settings for {provider})',
  },
  editConfiguration: { id: 'configSettings.editConfiguration', defaultMessage: 'Edit Configuration' },
  configurationEditor: { id: 'configSettings.configurationEditor', defaultMessage: 'Configuration Editor' },
  noSettings: { id: 'configSettings.noSettings', defaultMessage: 'No configuration settings found.' },
  enterValue: { id: 'configSettings.enterValue', defaultMessage: 'Enter {name}' },
  saving: { id: 'configSettings.saving', defaultMessage: 'Saving...' },
  resetChanges: { id: 'configSettings.resetChanges', defaultMessage: 'Reset Changes' },
  done: { id: 'configSettings.done', defaultMessage: 'Done' },
  configUpdated: { id: 'configSettings.configUpdated', defaultMessage: 'Configuration Updated' },
  configUpdatedMsg: { id: 'configSettings.configUpdatedMsg', defaultMessage: 'Successfully saved "{name}"' },
  saveFailed: { id: 'configSettings.saveFailed', defaultMessage: 'Save Failed' },
  saveFailedMsg: { id: 'configSettings.saveFailedMsg', defaultMessage: 'Failed to save "{name}"' },
  configReset: { id: 'configSettings.configReset', defaultMessage: 'Configuration Reset' },
  configResetMsg: { id: 'configSettings.configResetMsg', defaultMessage: 'All changes have been reverted' },
  structuredReadOnly: {
    id: 'configSettings.structuredReadOnly',
    defaultMessage:
      'A list or group of settings, shown read-only so a save here can never flatten it. Edit it in config.yaml.',
  },
  notANumber: { id: 'configSettings.notANumber', defaultMessage: '"{name}" must be a number, so it was not saved.' },
  notABoolean: {
    id: 'configSettings.notABoolean',
    defaultMessage: '"{name}" must be true or false, so it was not saved.',
  },
})
