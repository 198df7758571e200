import { defineMessages } from '../../../i18n/define-messages.ts'

export const peerHeldMessages = defineMessages({
  asking: { id: 'peerHeld.asking', defaultMessage: '{peer} still holds the model — Vesk asked that Mac to free it' },
  held: {
    id: 'peerHeld.held',
    defaultMessage: '{peer} still holds the model — once that Mac is back, stop the model there',
  },
  dismiss: { id: 'peerHeld.dismiss', defaultMessage: 'Dismiss' },
})
