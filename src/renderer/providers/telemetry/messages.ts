import { defineMessages } from '../../../i18n/define-messages.ts'

export const telemetryConsentPromptMessages = defineMessages({
  heading: { id: 'telemetryConsentPrompt.heading', defaultMessage: 'Can I send anonymous usage data to marlo?' },
  description: {
    id: 'telemetryConsentPrompt.description',
    defaultMessage:
      "I'm built on the open-source marlo project, and the usage data goes there, not to Quorvane. It never includes your conversations, code, or personal data.",
  },
  learnMore: { id: 'telemetryConsentPrompt.learnMore', defaultMessage: 'Learn more' },
  optOut: { id: 'telemetryConsentPrompt.optOut', defaultMessage: 'No thanks' },
  optIn: { id: 'telemetryConsentPrompt.optIn', defaultMessage: 'Yes, send it' },
})

export const privacyInfoModalMessages = defineMessages({
  title: { id: 'privacyInfoModal.title', defaultMessage: 'Privacy details' },
  description: {
    id: 'privacyInfoModal.description',
    defaultMessage:
      "Anonymous usage data goes to the open-source marlo project I'm built on. Quorvane does not receive it.",
  },
  whatWeCollect: { id: 'privacyInfoModal.whatWeCollect', defaultMessage: 'What is sent' },
  collectOs: { id: 'privacyInfoModal.collectOs', defaultMessage: 'Operating system, version, and architecture' },
  collectVersion: { id: 'privacyInfoModal.collectVersion', defaultMessage: 'Vesk version and install method' },
  collectProvider: { id: 'privacyInfoModal.collectProvider', defaultMessage: 'Provider and model used' },
  collectExtensions: {
    id: 'privacyInfoModal.collectExtensions',
    defaultMessage: 'Extensions and tool usage counts (names only)',
  },
  collectSession: {
    id: 'privacyInfoModal.collectSession',
    defaultMessage: 'Session metrics (duration, interaction count, token usage)',
  },
  collectErrors: {
    id: 'privacyInfoModal.collectErrors',
    defaultMessage: 'Error types such as rate_limit or auth, without details',
  },
  neverCollect: {
    id: 'privacyInfoModal.neverCollect',
    defaultMessage:
      'It never includes your conversations, code, tool arguments, error messages, or any personal data. You can change this setting anytime in Settings.',
  },
  gotIt: { id: 'privacyInfoModal.gotIt', defaultMessage: 'Got it' },
})
