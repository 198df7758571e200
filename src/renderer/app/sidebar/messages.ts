import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const sessionActivityIndicatorMessages = defineMessages<{
  needsYouMenu: NoValues
  running: { count: number }
  runningMenu: NoValues
  runningFor: { elapsed: string }
}>({
  needsYouMenu: { id: 'sessionActivityIndicator.needsYouMenu', defaultMessage: 'Waiting for you' },
  running: { id: 'sessionActivityIndicator.running', defaultMessage: '{count} running' },
  runningMenu: { id: 'sessionActivityIndicator.runningMenu', defaultMessage: 'Running now' },
  runningFor: { id: 'sessionActivityIndicator.runningFor', defaultMessage: 'running · {elapsed}' },
})
