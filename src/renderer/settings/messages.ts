import { defineMessages } from '../../i18n/define-messages.ts'

export const settingsViewMessages = defineMessages({
  title: { id: 'settingsView.title', defaultMessage: 'Settings' },
  tabChat: { id: 'settingsView.tabChat', defaultMessage: 'Chat' },
  tabSession: { id: 'settingsView.tabSession', defaultMessage: 'Session' },
  tabPrompts: { id: 'settingsView.tabPrompts', defaultMessage: 'Prompts' },
  tabKeyboard: { id: 'settingsView.tabKeyboard', defaultMessage: 'Keyboard' },
  tabAuth: { id: 'settingsView.tabAuth', defaultMessage: 'Auth' },
  tabApp: { id: 'settingsView.tabApp', defaultMessage: 'App' },
  tabLicences: { id: 'settingsView.tabLicences', defaultMessage: 'Licences' },
  tabImages: { id: 'settingsView.tabImages', defaultMessage: 'Images' },
  tabVoice: { id: 'settingsView.tabVoice', defaultMessage: 'Voice' },
  tabSupervisor: { id: 'settingsView.tabSupervisor', defaultMessage: 'Supervisor' },
})
