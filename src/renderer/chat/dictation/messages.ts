import { defineMessages } from '../../../i18n/define-messages.ts'

export const microphoneMessages = defineMessages({
  notAllowed: {
    id: 'microphone.notAllowed',
    defaultMessage:
      'Vesk isn’t allowed to use the microphone ({reason}). Allow it in your system’s privacy settings, then try again.',
  },
  notFound: {
    id: 'microphone.notFound',
    defaultMessage: 'No microphone found ({reason}). Connect one, then try again.',
  },
  notReadable: {
    id: 'microphone.notReadable',
    defaultMessage: 'Could not open the microphone ({reason}). Another app may be using it.',
  },
})
