import { defineMessages } from '../../../i18n/define-messages.ts'

export const authSettingsMessages = defineMessages({
  title: { id: 'authSettings.title', defaultMessage: 'Provider Credentials' },
  description: {
    id: 'authSettings.description',
    defaultMessage: 'Manage provider credentials stored locally by Vesk.',
  },
  loading: { id: 'authSettings.loading', defaultMessage: 'Loading credentials...' },
  empty: { id: 'authSettings.empty', defaultMessage: 'No locally stored provider credentials were found.' },
  failedToLoad: { id: 'authSettings.failedToLoad', defaultMessage: 'Failed to load provider credentials' },
  deleteTitle: { id: 'authSettings.deleteTitle', defaultMessage: 'Delete credential' },
  deleteMessage: { id: 'authSettings.deleteMessage', defaultMessage: 'Delete the {name} credential for {provider}?' },
  activeProviderWarning: {
    id: 'authSettings.activeProviderWarning',
    defaultMessage: 'This is the active provider. New requests may fail until you configure another credential.',
  },
  stopWorking: {
    id: 'authSettings.stopWorking',
    defaultMessage: 'These will stop working: {names}.',
  },
  delete: { id: 'authSettings.delete', defaultMessage: 'Delete' },
  cancel: { id: 'authSettings.cancel', defaultMessage: 'Cancel' },
  deleted: { id: 'authSettings.deleted', defaultMessage: 'Credential deleted' },
  failedToDelete: { id: 'authSettings.failedToDelete', defaultMessage: 'Failed to delete credential: {error}' },
  storageSecretStore: { id: 'authSettings.storageSecretStore', defaultMessage: 'Secret store' },
  storageProviderCache: { id: 'authSettings.storageProviderCache', defaultMessage: 'Provider cache' },
  expiresAt: { id: 'authSettings.expiresAt', defaultMessage: 'Expires {date}' },
  expiredAt: { id: 'authSettings.expiredAt', defaultMessage: 'Expired {date}' },
  deleteCredential: { id: 'authSettings.deleteCredential', defaultMessage: 'Delete credential' },
  signIn: { id: 'authSettings.signIn', defaultMessage: 'Sign in' },
  reauthorize: { id: 'authSettings.reauthorize', defaultMessage: 'Reauthorize' },
  signedIn: { id: 'authSettings.signedIn', defaultMessage: 'Credential configured' },
  failedToConfigure: {
    id: 'authSettings.failedToConfigure',
    defaultMessage: 'Failed to configure credential: {error}',
  },
})
