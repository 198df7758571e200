import { defineMessages } from '../../../i18n/define-messages.ts'

export const errorBoundaryMessages = defineMessages({
  heading: { id: 'errorBoundary.heading', defaultMessage: "That one's on us." },
  errorWithVersion: {
    id: 'errorBoundary.errorWithVersion',
    defaultMessage: "I hit an error I couldn't recover from (Vesk {version}). Reload to carry on.",
  },
  errorGeneric: {
    id: 'errorBoundary.errorGeneric',
    defaultMessage: "I hit an error I couldn't recover from. Reload to carry on.",
  },
  reload: { id: 'errorBoundary.reload', defaultMessage: 'Reload' },
})
