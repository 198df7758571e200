import { defineMessages } from '../../../i18n/define-messages.ts'

export const microphoneMessages = defineMessages({
  notAllowed: {
    id: 'microphone.notAllowed',
    defaultMessage:
      'Vesk may not use the microphone ({reason}). Allow it in the system’s privacy settings, then try again.',
  },
  notFound: {
    id: 'microphone.notFound',
    defaultMessage: 'No microphone was found ({reason}). Connect one, then try again.',
  },
  notReadable: {
    id: 'microphone.notReadable',
    defaultMessage: 'The microphone could not be opened ({reason}). Another program may be using it.',
  },
})
