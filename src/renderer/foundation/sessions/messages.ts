import { defineMessages } from '../../../i18n/define-messages.ts'

export const newChatMessages = defineMessages({
  ready: { id: 'newChat.ready', defaultMessage: 'Your new chat is ready' },
  newSessionIn: { id: 'pairRoute.newSessionIn', defaultMessage: 'New session in {folder}' },
  open: { id: 'newChat.open', defaultMessage: 'Open' },
})
