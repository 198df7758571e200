import { defineMessages } from '../../../i18n/define-messages.ts'

export const macsMessages = defineMessages({
  thisMac: { id: 'macs.thisMac', defaultMessage: 'This Mac' },
  away: { id: 'mlxEngineView.memoryPeerOffline', defaultMessage: '{mac} is offline on Quorvane Link' },
  offThere: {
    id: 'macs.offThere',
    defaultMessage:
      '{what} is off on {name} — turn on “Let my other devices use this Mac” there (Quorvane MLX › My Macs)',
  },
  statusFailed: { id: 'macs.statusFailed', defaultMessage: 'The engine could not be read.' },
  listFailed: { id: 'macs.listFailed', defaultMessage: 'The models folder could not be read.' },
  linksFailed: { id: 'macs.linksFailed', defaultMessage: 'The links could not be read.' },
  copyFailed: { id: 'macs.copyFailed', defaultMessage: 'The copy did not start.' },
  copyLost: {
    id: 'macs.copyLost',
    defaultMessage: '{name} lost track of this copy. Its engine may have restarted, so start the copy again.',
  },
  cancelFailed: { id: 'macs.cancelFailed', defaultMessage: 'The copy could not be cancelled.' },
  downloadFailed: { id: 'macs.downloadFailed', defaultMessage: 'The download did not start.' },
  pauseFailed: { id: 'macs.pauseFailed', defaultMessage: 'Pause failed.' },
  resumeFailed: { id: 'macs.resumeFailed', defaultMessage: 'Resume failed.' },
  cancelDownloadFailed: { id: 'macs.cancelDownloadFailed', defaultMessage: 'Cancel failed.' },
  trackingFailed: { id: 'macs.trackingFailed', defaultMessage: 'The downloads in flight could not be reconnected.' },
  trayLine: { id: 'macs.tray.line', defaultMessage: '{name} — {what}' },
  trayOpen: { id: 'macs.tray.open', defaultMessage: 'Open My Macs' },
})

export const macPermissionLabels = defineMessages({
  manage: { id: 'macs.permission.manage', defaultMessage: 'Manage models and sessions' },
  chat: { id: 'macs.permission.chat', defaultMessage: 'Answer chat' },
  split: { id: 'macs.permission.split', defaultMessage: 'Run part of a split model' },
})

export const macStateMessages = defineMessages({
  offline: { id: 'macs.state.offline', defaultMessage: 'Offline' },
  off: { id: 'macs.state.off', defaultMessage: 'Off' },
  checking: { id: 'macs.state.checking', defaultMessage: 'Checking' },
  unreadable: { id: 'macs.state.unreadable', defaultMessage: 'Can’t read' },
  notLoaded: { id: 'macs.state.notLoaded', defaultMessage: 'Not loaded' },
  loading: { id: 'macs.state.loading', defaultMessage: 'Loading' },
  idle: { id: 'macs.state.idle', defaultMessage: 'Idle' },
  reading: { id: 'macs.state.reading', defaultMessage: 'Reading' },
  writing: { id: 'macs.state.writing', defaultMessage: 'Writing' },
  held: { id: 'macs.state.held', defaultMessage: 'Held' },
  failed: { id: 'macs.state.failed', defaultMessage: 'Failed' },
  split: { id: 'macs.state.split', defaultMessage: 'Split' },
  hosting: { id: 'macs.state.hosting', defaultMessage: 'Part of a split' },
})

export const macLineMessages = defineMessages({
  offline: { id: 'macs.line.offline', defaultMessage: 'Not reachable over Quorvane Link' },
  checking: { id: 'macs.line.checking', defaultMessage: 'Reading its engine…' },
  notLoaded: { id: 'macs.line.notLoaded', defaultMessage: 'No model loaded' },
  loading: { id: 'macs.line.loading', defaultMessage: 'Loading {model}' },
  failed: { id: 'macs.line.failed', defaultMessage: '{model} failed: {reason}' },
  failedNoModel: { id: 'macs.line.failedNoModel', defaultMessage: 'The engine failed: {reason}' },
  split: {
    id: 'macs.line.split',
    defaultMessage: '{model} · split across {count, plural, one {# Mac} other {# Macs}}',
  },
  hosting: { id: 'macs.line.hosting', defaultMessage: '{model} · part of {requester}’s split' },
  writing: { id: 'macs.line.writing', defaultMessage: '{model} · {tps} tok/s' },
  running: { id: 'macs.line.running', defaultMessage: '{model}' },
})
