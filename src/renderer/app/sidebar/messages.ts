import { defineMessages } from '../../../i18n/define-messages.ts'

export const sessionActivityIndicatorMessages = defineMessages({
  needsYouMenu: { id: 'sessionActivityIndicator.needsYouMenu', defaultMessage: 'Waiting for you' },
  running: { id: 'sessionActivityIndicator.running', defaultMessage: '{count} running' },
  runningMenu: { id: 'sessionActivityIndicator.runningMenu', defaultMessage: 'Running now' },
  runningFor: { id: 'sessionActivityIndicator.runningFor', defaultMessage: 'running · {elapsed}' },
})
