import { defineMessages } from '../../../../i18n/define-messages.ts'

export const memfreeSettingsMessages = defineMessages({
  title: { id: 'memfreeSettings.title', defaultMessage: 'Free up memory' },
  description: {
    id: 'memfreeSettings.description',
    defaultMessage: 'When a local model does not fit, Vesk shows what holds the memory and can free her own share.',
  },
  enabled: { id: 'memfreeSettings.enabled', defaultMessage: 'Offer “Free up memory”' },
  enabledDesc: {
    id: 'memfreeSettings.enabledDesc',
    defaultMessage: 'Shows the button on a model that is short of memory and on each Mac’s memory bars. On by default.',
  },
  minMb: { id: 'memfreeSettings.minMb', defaultMessage: 'Smallest app to list (MB)' },
  minMbDesc: {
    id: 'memfreeSettings.minMbDesc',
    defaultMessage: 'Apps using less memory than this are left out of the list. Default {mb} MB.',
  },
  remoteQuit: { id: 'memfreeSettings.remoteQuit', defaultMessage: 'Let linked Macs quit apps on this Mac' },
  remoteQuitDesc: {
    id: 'memfreeSettings.remoteQuitDesc',
    defaultMessage:
      'Another Mac on Quorvane Link may ask this Mac to quit an app, always after a confirmation there. Off by default: they can still free Vesk’s own memory here.',
  },
  neverTouch: { id: 'memfreeSettings.neverTouch', defaultMessage: 'Never touch' },
  neverTouchDesc: {
    id: 'memfreeSettings.neverTouchDesc',
    defaultMessage:
      'Apps and processes no clean ever quits or stops, on this Mac and when this Mac frees memory on another. A bundle id, app name or process name; case does not matter. The built-in ones always apply.',
  },
  neverTouchBuiltIn: { id: 'memfreeSettings.neverTouchBuiltIn', defaultMessage: 'Built in' },
  neverTouchAdded: { id: 'memfreeSettings.neverTouchAdded', defaultMessage: 'Added by you' },
  neverTouchNone: { id: 'memfreeSettings.neverTouchNone', defaultMessage: 'Nothing added yet' },
  neverTouchPlaceholder: {
    id: 'memfreeSettings.neverTouchPlaceholder',
    defaultMessage: 'com.example.App or an app name',
  },
  neverTouchAdd: { id: 'memfreeSettings.neverTouchAdd', defaultMessage: 'Add' },
  neverTouchMatches: { id: 'memfreeSettings.neverTouchMatches', defaultMessage: 'matches {app}' },
  neverTouchMatchesNothing: {
    id: 'memfreeSettings.neverTouchMatchesNothing',
    defaultMessage: 'matches no running or installed app, so it protects nothing now',
  },
  neverTouchRemove: { id: 'memfreeSettings.neverTouchRemove', defaultMessage: 'Remove {name}' },
  readFailed: { id: 'memfreeSettings.readFailed', defaultMessage: 'Could not read these settings: {reason}' },
  saveFailed: { id: 'memfreeSettings.saveFailed', defaultMessage: 'Could not save this setting: {reason}' },
})
