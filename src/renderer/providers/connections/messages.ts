import { defineMessages } from '../../../i18n/define-messages.ts'

export const providerConnectionsMessages = defineMessages({
  attention: { id: 'providerConnections.attention', defaultMessage: 'Provider connections need attention' },
  unavailable: { id: 'providerConnections.unavailable', defaultMessage: 'Not available' },
})

export const connectionHelpMessages = defineMessages({
  key: { id: 'connectionHelp.key', defaultMessage: 'Check that the key is complete and still valid, then try again.' },
  address: {
    id: 'connectionHelp.address',
    defaultMessage: 'Check the address and your network, and that the server is running, then try again.',
  },
  model: {
    id: 'connectionHelp.model',
    defaultMessage: 'Pick another model, or check that your account may use this one.',
  },
  limit: {
    id: 'connectionHelp.limit',
    defaultMessage: 'Wait a little, or check the limits and the credit of your account, then try again.',
  },
})
