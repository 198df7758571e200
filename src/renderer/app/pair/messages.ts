import { defineMessages } from '../../../i18n/define-messages.ts'

export const pairRouteMessages = defineMessages({
  failedTitle: { id: 'pairRoute.failedTitle', defaultMessage: 'Could not start a session in {folder}' },
  retry: { id: 'pairRoute.retry', defaultMessage: 'Try again' },
  startingTitle: { id: 'pairRoute.startingTitle', defaultMessage: 'Starting a session in {folder}' },
  emptyTitle: { id: 'pairRoute.emptyTitle', defaultMessage: 'No session is open' },
  emptyBody: {
    id: 'pairRoute.emptyBody',
    defaultMessage: 'Start one in this window’s folder, or pick a session from the sidebar.',
  },
})
