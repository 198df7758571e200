import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const newChatMessages = defineMessages<{
  ready: NoValues
  open: NoValues
}>({
  ready: { id: 'newChat.ready', defaultMessage: 'Your new chat is ready' },
  open: { id: 'newChat.open', defaultMessage: 'Open' },
})
