import { defineMessages } from '../../../i18n/define-messages.ts'

export const defaultProviderSetupFormMessages = defineMessages({
  loadingConfig: { id: 'defaultProviderSetupForm.loadingConfig', defaultMessage: 'Loading configuration values...' },
  apiKeyPlaceholder: { id: 'defaultProviderSetupForm.apiKeyPlaceholder', defaultMessage: 'Your API key' },
  modelsPlaceholder: { id: 'defaultProviderSetupForm.modelsPlaceholder', defaultMessage: 'model-a, model-b' },
  apiKeyLabel: { id: 'defaultProviderSetupForm.apiKeyLabel', defaultMessage: 'API key' },
  apiHostLabel: { id: 'defaultProviderSetupForm.apiHostLabel', defaultMessage: 'API host' },
  modelsLabel: { id: 'defaultProviderSetupForm.modelsLabel', defaultMessage: 'Models' },
  noConfigParameters: {
    id: 'defaultProviderSetupForm.noConfigParameters',
    defaultMessage: 'No configuration parameters for this provider.',
  },
  showOptions: { id: 'defaultProviderSetupForm.showOptions', defaultMessage: 'Show {count} options' },
  hideOptions: { id: 'defaultProviderSetupForm.hideOptions', defaultMessage: 'Hide {count} options' },
  apiHostPlaceholder: { id: 'defaultProviderSetupForm.apiHostPlaceholder', defaultMessage: 'https://api.example.com' },
})

export const providerConfigFormMessages = defineMessages({
  noApiKey: { id: 'providerConfigForm.noApiKey', defaultMessage: "Don't have an API key?" },
  continue: { id: 'providerConfigForm.continue', defaultMessage: 'Continue' },
  configuring: { id: 'providerConfigForm.configuring', defaultMessage: 'Configuring...' },
  fieldRequired: { id: 'providerConfigForm.fieldRequired', defaultMessage: 'I need this one to connect.' },
  signInWith: { id: 'providerConfigForm.signInWith', defaultMessage: 'Sign in with {providerName}' },
  signingIn: { id: 'providerConfigForm.signingIn', defaultMessage: 'Signing in...' },
  signInFailed: { id: 'providerConfigForm.signInFailed', defaultMessage: 'Sign-in failed: {reason}' },
  deviceCodeFlowHint: {
    id: 'providerConfigForm.deviceCodeFlowHint',
    defaultMessage:
      'A browser window will open and the verification code will be copied to your clipboard. Paste it in the browser to complete sign-in.',
  },
  browserWindowOpen: {
    id: 'providerConfigForm.browserWindowOpen',
    defaultMessage: 'A browser window will open for you to complete the login.',
  },
})

export const secureStorageNoticeMessages = defineMessages({
  defaultMessage: {
    id: 'secureStorageNotice.defaultMessage',
    defaultMessage: 'I keep your key in the macOS keychain.',
  },
  windowsMessage: {
    id: 'secureStorageNotice.windowsMessage',
    defaultMessage: 'I keep your key in the Windows Credential Manager.',
  },
  linuxMessage: {
    id: 'secureStorageNotice.linuxMessage',
    defaultMessage: "I keep your key in your desktop's keyring.",
  },
  fileMessage: {
    id: 'secureStorageNotice.fileMessage',
    defaultMessage: 'I keep your key in a file on this computer that only you can read.',
  },
})

export const providerConfigurationModalMessages = defineMessages({
  deleteConfigHeader: {
    id: 'providerConfigurationModal.deleteConfigHeader',
    defaultMessage: 'Delete configuration for {providerName}',
  },
  configureHeader: { id: 'providerConfigurationModal.configureHeader', defaultMessage: 'Configure {providerName}' },
  cannotDeleteActive: {
    id: 'providerConfigurationModal.cannotDeleteActive',
    defaultMessage:
      "You cannot delete this provider while it's currently in use. Please switch to a different model first.",
  },
  deleteConfirmation: {
    id: 'providerConfigurationModal.deleteConfirmation',
    defaultMessage: 'This will permanently delete the current provider configuration.',
  },
  oauthSignInDescription: {
    id: 'providerConfigurationModal.oauthSignInDescription',
    defaultMessage: 'Sign in with your {providerName} account to use this provider',
  },
  addApiKeyDescription: {
    id: 'providerConfigurationModal.addApiKeyDescription',
    defaultMessage: 'Add your API key(s) for this provider to integrate into Vesk',
  },
  oauthLoginFailed: {
    id: 'providerConfigurationModal.oauthLoginFailed',
    defaultMessage: 'OAuth login failed: {error}',
  },
  parameterRequired: { id: 'providerConfigurationModal.parameterRequired', defaultMessage: '{paramName} is required' },
  errorTitle: { id: 'providerConfigurationModal.errorTitle', defaultMessage: 'Error' },
  errorCheckingConfig: {
    id: 'providerConfigurationModal.errorCheckingConfig',
    defaultMessage: 'There was an error checking this provider configuration.',
  },
  checkConfigAgain: {
    id: 'providerConfigurationModal.checkConfigAgain',
    defaultMessage: 'Check your configuration again to use this provider.',
  },
  goBack: { id: 'providerConfigurationModal.goBack', defaultMessage: 'Go Back' },
  signingIn: { id: 'providerConfigurationModal.signingIn', defaultMessage: 'Signing in...' },
  signInWith: { id: 'providerConfigurationModal.signInWith', defaultMessage: 'Sign in with {providerName}' },
  browserWindowHint: {
    id: 'providerConfigurationModal.browserWindowHint',
    defaultMessage: 'A browser window will open for you to complete the login.',
  },
  deviceCodeFlowHint: {
    id: 'providerConfigurationModal.deviceCodeFlowHint',
    defaultMessage:
      'A browser window will open and the verification code will be copied to your clipboard. Paste it in the browser to complete sign-in.',
  },
  externalSetupIntro: {
    id: 'providerConfigurationModal.externalSetupIntro',
    defaultMessage: 'This provider is configured outside of Vesk. Follow these steps:',
  },
  seeDocumentation: {
    id: 'providerConfigurationModal.seeDocumentation',
    defaultMessage: 'See the <link>documentation</link> for more details.',
  },
  cancel: { id: 'providerConfigurationModal.cancel', defaultMessage: 'Cancel' },
  removeConfiguration: { id: 'providerConfigurationModal.removeConfiguration', defaultMessage: 'Remove Configuration' },
  close: { id: 'providerConfigurationModal.close', defaultMessage: 'Close' },
  huggingFaceOAuthDescription: {
    id: 'providerConfigurationModal.huggingFaceOAuthDescription',
    defaultMessage: 'Sign in to use Hugging Face Inference Providers without manually entering an API token.',
  },
})

export const providerSetupActionsMessages = defineMessages({
  cannotDeleteActive: {
    id: 'providerSetupActions.cannotDeleteActive',
    defaultMessage:
      "You cannot delete {providerName} while it's currently in use. Please switch to a different model before deleting this provider.",
  },
  ok: { id: 'providerSetupActions.ok', defaultMessage: 'Ok' },
  confirmDeleteMessage: {
    id: 'providerSetupActions.confirmDeleteMessage',
    defaultMessage:
      'Are you sure you want to delete the configuration parameters for {providerName}? This action cannot be undone.',
  },
  confirmDelete: { id: 'providerSetupActions.confirmDelete', defaultMessage: 'Confirm Delete' },
  cancel: { id: 'providerSetupActions.cancel', defaultMessage: 'Cancel' },
  deleteProvider: { id: 'providerSetupActions.deleteProvider', defaultMessage: 'Delete Provider' },
  checking: { id: 'providerSetupActions.checking', defaultMessage: 'Checking connection…' },
  submit: { id: 'providerSetupActions.submit', defaultMessage: 'Save and check connection' },
  enableProvider: { id: 'providerSetupActions.enableProvider', defaultMessage: 'Enable Provider' },
})

export const huggingFaceSignInPromptMessages = defineMessages({
  title: { id: 'huggingFaceSignInPrompt.title', defaultMessage: 'Hugging Face' },
  signIn: { id: 'huggingFaceSignInPrompt.signIn', defaultMessage: 'Sign in' },
  signingIn: { id: 'huggingFaceSignInPrompt.signingIn', defaultMessage: 'Signing in...' },
  signedIn: { id: 'huggingFaceSignInPrompt.signedIn', defaultMessage: 'Hugging Face signed in' },
  failedToConfigure: {
    id: 'huggingFaceSignInPrompt.failedToConfigure',
    defaultMessage: 'Failed to sign in to Hugging Face: {error}',
  },
})

export const providerLogoMessages = defineMessages({
  alt: { id: 'providerLogo.alt', defaultMessage: '{providerName} logo' },
})
