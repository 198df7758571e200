import { defineMessages } from '../../../../i18n/define-messages.ts'

export const copyMessages = defineMessages({
  copyingTo: {
    id: 'mlxReplica.copyingTo',
    defaultMessage: 'Copying to {host} over {kind, select, thunderbolt {Thunderbolt} other {the network}}',
  },
  copiedTo: { id: 'mlxReplica.copiedTo', defaultMessage: 'Copied to {host}' },
  copyFailed: { id: 'mlxReplica.copyFailed', defaultMessage: 'Copy to {host} failed' },
  copyCancelled: { id: 'mlxReplica.copyCancelled', defaultMessage: 'Copy to {host} cancelled' },
  starting: { id: 'mlxReplica.starting', defaultMessage: 'Starting the copy to {host}…' },
  files: { id: 'mlxReplica.files', defaultMessage: '{done} of {total} files' },
  rate: { id: 'mlxReplica.rate', defaultMessage: '{rate}/s' },
  verifying: { id: 'mlxReplica.verifying', defaultMessage: 'checking {file}' },
  resumed: {
    id: 'mlxReplica.resumed',
    defaultMessage: 'continued from a partial copy: {count, plural, one {# file} other {# files}}',
  },
  restarted: {
    id: 'mlxReplica.restarted',
    defaultMessage: 'restarted from zero: {count, plural, one {# file} other {# files}}',
  },
  releaseWarning: {
    id: 'mlxReplica.releaseWarning',
    defaultMessage: 'The sending device kept its offer open: {reason}',
  },
  progressLabel: { id: 'mlxReplica.progressLabel', defaultMessage: 'Copy progress for {model} to {host}' },
  cancel: { id: 'mlxReplica.cancel', defaultMessage: 'Cancel' },
  cancelTitle: { id: 'mlxReplica.cancelTitle', defaultMessage: 'Stop the copy and delete the partial copy on {host}' },
  dismiss: { id: 'mlxReplica.dismiss', defaultMessage: 'Dismiss' },
})

export const localNetworkMessages = defineMessages({
  label: { id: 'localNetwork.label', defaultMessage: 'Local Network' },
  blocked: {
    id: 'localNetwork.blocked',
    defaultMessage:
      'macOS is blocking Vesk from the local network — allow it in System Settings › Privacy & Security › Local Network',
  },
  blockedOn: {
    id: 'localNetwork.blockedOn',
    defaultMessage:
      'macOS on {host} is blocking Vesk from the local network — allow it on {host} in System Settings › Privacy & Security › Local Network',
  },
  open: { id: 'localNetwork.open', defaultMessage: 'Open Privacy & Security' },
})

export const modelStorageMessages = defineMessages({
  networkChip: { id: 'modelStorage.networkChip', defaultMessage: 'On a network share' },
  networkLine: {
    id: 'modelStorage.networkLine',
    defaultMessage:
      'Its files are on a network share ({fsType} {mountedFrom}, mounted at {mountedOn}): loading reads every byte over the network, so it is slower than from this Mac’s own disk.',
  },
  unreadChip: { id: 'modelStorage.unreadChip', defaultMessage: 'Disk unknown' },
  unreadLine: {
    id: 'modelStorage.unreadLine',
    defaultMessage: 'Vesk could not read which disk holds her files: {error}',
  },
})
