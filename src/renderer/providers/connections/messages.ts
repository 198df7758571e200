import { defineMessages } from '../../../i18n/define-messages.ts'

export const providerConnectionsMessages = defineMessages({
  attention: { id: 'providerConnections.attention', defaultMessage: 'Provider connections need attention' },
  unavailable: { id: 'providerConnections.unavailable', defaultMessage: 'Not available' },
})

export const connectionHelpMessages = defineMessages({
  key: { id: 'connectionHelp.key', defaultMessage: 'Check that the key is complete and still valid, then try again.' },
  address: {
    id: 'connectionHelp.address',
    defaultMessage: 'Check the address and your network, and make sure the server is running. Then try again.',
  },
  model: {
    id: 'connectionHelp.model',
    defaultMessage: 'Choose another model, or check that your account has access to this one.',
  },
  limit: {
    id: 'connectionHelp.limit',
    defaultMessage: 'Wait a moment, or check your account’s limits and credit. Then try again.',
  },
})
