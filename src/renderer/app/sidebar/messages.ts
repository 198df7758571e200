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

export const themeSelectorMessages = defineMessages({
  theme: { id: 'themeSelector.theme', defaultMessage: 'Theme' },
  system: { id: 'themeSelector.system', defaultMessage: 'System' },
  light: { id: 'themeSelector.light', defaultMessage: 'Light' },
  dark: { id: 'themeSelector.dark', defaultMessage: 'Dark' },
})
