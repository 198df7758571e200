import { defineMessages } from '../../../i18n/define-messages.ts'

export const onboardingGuardMessages = defineMessages({
  configureFailed: { id: 'onboardingGuard.configureFailed', defaultMessage: 'Could not set up {provider}: {error}' },
  checkProviderErrorTitle: {
    id: 'onboardingGuard.checkProviderErrorTitle',
    defaultMessage: "I can't reach my engine yet",
  },
  checkProviderErrorDescription: {
    id: 'onboardingGuard.checkProviderErrorDescription',
    defaultMessage: "It's probably still starting. Give it a few seconds, then try again.",
  },
  retry: { id: 'onboardingGuard.retry', defaultMessage: 'Try again' },
  settings: { id: 'onboardingGuard.settings', defaultMessage: 'Settings' },
  newWindow: { id: 'onboardingGuard.newWindow', defaultMessage: 'Open a new window' },
  welcomeTitle: { id: 'onboardingGuard.welcomeTitle', defaultMessage: "Hi, I'm Vesk." },
  welcomeDescription: {
    id: 'onboardingGuard.welcomeDescription',
    defaultMessage: 'I can think on your own Macs or through a cloud model you already pay for.',
  },
  welcomeFoot: { id: 'onboardingGuard.welcomeFoot', defaultMessage: 'You can switch later in Providers.' },
  stepPick: { id: 'onboardingGuard.stepPick', defaultMessage: 'Step 1 of 2' },
  pickTitle: { id: 'onboardingGuard.pickTitle', defaultMessage: 'How should I think?' },
  successFoot: {
    id: 'onboardingGuard.successFoot',
    defaultMessage: 'You can change the model in Providers and usage data in Settings.',
  },
})

export const onboardingSuccessMessages = defineMessages({
  greeting: { id: 'onboardingSuccess.greeting', defaultMessage: "You're set." },
  localModelReady: { id: 'onboardingSuccess.localModelReady', defaultMessage: 'The model on this Mac is ready.' },
  connectedTo: { id: 'onboardingSuccess.connectedTo', defaultMessage: "I'm connected to {providerName}." },
  step: { id: 'onboardingSuccess.step', defaultMessage: 'Step 2 of 2' },
  allSet: { id: 'onboardingSuccess.allSet', defaultMessage: 'Can I send anonymous usage data to marlo?' },
  privacyDescription: {
    id: 'onboardingSuccess.privacyDescription',
    defaultMessage:
      "It goes to the open-source marlo project I'm built on, not to Quorvane, and it never includes your conversations, code, or personal data.",
  },
  learnMore: { id: 'onboardingSuccess.learnMore', defaultMessage: 'Learn more' },
  shareUsageData: { id: 'onboardingSuccess.shareUsageData', defaultMessage: 'Share anonymous usage data' },
  getStarted: { id: 'onboardingSuccess.getStarted', defaultMessage: 'Start' },
})

export const providerSelectorMessages = defineMessages({
  useSwarm: { id: 'providerSelector.useSwarm', defaultMessage: 'On your own Macs' },
  useSwarmDescription: {
    id: 'providerSelector.useSwarmDescription',
    defaultMessage: 'Chat and builds run on the nodes in your pool. No API key.',
  },
  useLocalModel: { id: 'providerSelector.useLocalModel', defaultMessage: 'With a model on this Mac' },
  localModelDescription: {
    id: 'providerSelector.localModelDescription',
    defaultMessage: 'I download a model and run it here. No API key, no account.',
  },
  connectProvider: { id: 'providerSelector.connectProvider', defaultMessage: 'With a cloud model' },
  connectProviderDescription: {
    id: 'providerSelector.connectProviderDescription',
    defaultMessage: 'Claude, OpenAI, Gemini and others. You bring the key.',
  },
  connectCloudProviderDescription: {
    id: 'providerSelector.connectCloudProviderDescription',
    defaultMessage: '{providers}. You bring the key.',
  },
  connectCloudProviderDescriptionMore: {
    id: 'providerSelector.connectCloudProviderDescriptionMore',
    defaultMessage: '{providers} and {count} more. You bring the key.',
  },
  providerLabel: { id: 'providerSelector.providerLabel', defaultMessage: 'Provider' },
  selectProvider: { id: 'providerSelector.selectProvider', defaultMessage: 'Pick a provider' },
  addCustomProvider: { id: 'providerSelector.addCustomProvider', defaultMessage: 'Add a custom provider' },
  addCustomProviderTitle: { id: 'providerSelector.addCustomProviderTitle', defaultMessage: 'Add a custom provider' },
  usePractice: { id: 'providerSelector.usePractice', defaultMessage: 'With the practice model' },
  usePracticeDescription: {
    id: 'providerSelector.usePracticeDescription',
    defaultMessage: 'Look around first, with scripted answers. No API key, no account.',
  },
  loadFailed: { id: 'providerSelector.loadFailed', defaultMessage: 'I couldn’t load the providers: {error}' },
  retry: { id: 'providerSelector.retry', defaultMessage: 'Try again' },
})
