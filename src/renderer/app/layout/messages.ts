import { defineMessages } from '../../../i18n/define-messages.ts'

export const appLayoutMessages = defineMessages({
  collapseNavigation: { id: 'appLayout.collapseNavigation', defaultMessage: 'Collapse navigation' },
  openNavigation: { id: 'appLayout.openNavigation', defaultMessage: 'Open navigation' },
  resizeNavigation: { id: 'appLayout.resizeNavigation', defaultMessage: 'Resize navigation' },
  primary: { id: 'appLayout.primary', defaultMessage: 'Primary' },
})

export const glanceDismissedMessages = defineMessages({
  untilNew: {
    id: 'engineGlance.dismissed.untilNew',
    defaultMessage: 'Floating window hidden until something new starts',
  },
  way: {
    id: 'engineGlance.dismissed.way',
    defaultMessage: 'Bring it back from Settings › App, where you can also turn it off.',
  },
  wayTray: {
    id: 'engineGlance.dismissed.wayTray',
    defaultMessage:
      'Bring it back from the Vesk icon in the menu bar or Settings › App, where you can also turn it off.',
  },
})
