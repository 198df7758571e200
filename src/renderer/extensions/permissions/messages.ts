import { defineMessages } from '../../../i18n/define-messages.ts'

export const permissionModalMessages = defineMessages({
  alwaysAllow: { id: 'permissionModal.alwaysAllow', defaultMessage: 'Always allow' },
  askBefore: { id: 'permissionModal.askBefore', defaultMessage: 'Ask before' },
  neverAllow: { id: 'permissionModal.neverAllow', defaultMessage: 'Never allow' },
  noActiveSession: { id: 'permissionModal.noActiveSession', defaultMessage: 'No active session' },
  noActiveSessionDescription: {
    id: 'permissionModal.noActiveSessionDescription',
    defaultMessage:
      "Start a chat session first to configure tool permissions for this extension. Tool permissions are loaded from the active session's extensions.",
  },
  failedToLoadTools: { id: 'permissionModal.failedToLoadTools', defaultMessage: 'Failed to load tools' },
  failedToLoadToolsDescription: {
    id: 'permissionModal.failedToLoadToolsDescription',
    defaultMessage: 'Could not load tools for this extension. The extension may not be loaded in the current session.',
  },
  loading: { id: 'permissionModal.loading', defaultMessage: 'Loading' },
  noToolsAvailable: {
    id: 'permissionModal.noToolsAvailable',
    defaultMessage: 'No tools available for this extension.',
  },
  onlyReading: { id: 'permissionModal.onlyReading', defaultMessage: 'Text editor: read only' },
  readingFolder: { id: 'permissionModal.readingFolder', defaultMessage: 'Read everything in this folder' },
  readingFile: { id: 'permissionModal.readingFile', defaultMessage: 'Read this file' },
  changingFolder: { id: 'permissionModal.changingFolder', defaultMessage: 'Change everything in this folder' },
  changingFile: { id: 'permissionModal.changingFile', defaultMessage: 'Change this file' },
  followsMode: {
    id: 'permissionModal.followsMode',
    defaultMessage: 'Tools without their own rule follow the chat’s mode.',
  },
  close: { id: 'permissionModal.close', defaultMessage: 'Close' },
  cancel: { id: 'permissionModal.cancel', defaultMessage: 'Cancel' },
  saveChanges: { id: 'permissionModal.saveChanges', defaultMessage: 'Save Changes' },
})

export const permissionRulesModalMessages = defineMessages({
  title: { id: 'permissionRulesModal.title', defaultMessage: 'Permission Rules' },
  description: {
    id: 'permissionRulesModal.description',
    defaultMessage: 'Configure tool permissions for extensions to control how they interact with your system.',
  },
  extensionRules: { id: 'permissionRulesModal.extensionRules', defaultMessage: 'Extension rules' },
})

export const permissionSettingMessages = defineMessages({
  permissionRules: { id: 'permissionSetting.permissionRules', defaultMessage: 'Permission Rules' },
  permissionRulesDescription: {
    id: 'permissionSetting.permissionRulesDescription',
    defaultMessage: 'Configure tool permissions for extensions to control how they interact with your system.',
  },
  extensionRules: { id: 'permissionSetting.extensionRules', defaultMessage: 'Extension rules' },
})
