import { defineMessages } from '../../../i18n/define-messages.ts'

export const themeSelectorMessages = defineMessages({
  theme: { id: 'themeSelector.theme', defaultMessage: 'Theme' },
  system: { id: 'themeSelector.system', defaultMessage: 'System' },
  light: { id: 'themeSelector.light', defaultMessage: 'Light' },
  dark: { id: 'themeSelector.dark', defaultMessage: 'Dark' },
})
