import { defineMessages } from '../../../../i18n/define-messages.ts'

export const matrixMessages = defineMessages({
  model: { id: 'modelMatrix.model', defaultMessage: 'Model' },
  empty: {
    id: 'modelMatrix.empty',
    defaultMessage: 'No models on your Macs yet — download one from the Hugging Face tab.',
  },
  free: { id: 'modelMatrix.free', defaultMessage: '{free} free' },
  onDisk: { id: 'modelMatrix.onDisk', defaultMessage: 'On disk' },
  loaded: { id: 'modelMatrix.loaded', defaultMessage: 'Loaded' },
  loading: { id: 'modelMatrix.loading', defaultMessage: 'Loading' },
  notHere: { id: 'modelMatrix.notHere', defaultMessage: 'Not here' },
  cantRead: { id: 'modelMatrix.cantRead', defaultMessage: 'Can’t read' },
  checking: { id: 'modelMatrix.checking', defaultMessage: 'Checking…' },
  offline: { id: 'modelMatrix.offline', defaultMessage: 'Offline' },
  incomplete: {
    id: 'modelMatrix.incomplete',
    defaultMessage: 'Incomplete · {count, plural, one {# file} other {# files}} missing',
  },
  copying: { id: 'modelMatrix.copying', defaultMessage: 'Copying {pct}%' },
  copyStarting: { id: 'modelMatrix.copyStarting', defaultMessage: 'Starting the copy' },
  copyFailed: { id: 'modelMatrix.copyFailed', defaultMessage: 'Copy failed' },
  downloading: { id: 'modelMatrix.downloading', defaultMessage: 'Downloading {pct}%' },
  queued: { id: 'modelMatrix.queued', defaultMessage: 'Queued' },
  paused: { id: 'modelMatrix.paused', defaultMessage: 'Paused {pct}%' },
  downloadFailed: { id: 'modelMatrix.downloadFailed', defaultMessage: 'Download failed' },
  copyFrom: {
    id: 'modelMatrix.copyFrom',
    defaultMessage: 'Copy from {name} · {kind, select, thunderbolt {Thunderbolt} other {network}}',
  },
  copyFromTitle: {
    id: 'modelMatrix.copyFromTitle',
    defaultMessage:
      'Copies {name}’s files straight over {kind, select, thunderbolt {the Thunderbolt cable} other {the local network}}; every file is checked against the original.',
  },
  downloadHere: { id: 'modelMatrix.downloadHere', defaultMessage: 'Download here' },
  noCopyPath: { id: 'modelMatrix.noCopyPath', defaultMessage: 'No copy from {name}: {reason}' },
  downloadHereTitle: {
    id: 'modelMatrix.downloadHereTitle',
    defaultMessage: 'Download {model} from Hugging Face onto {name}',
  },
  resume: { id: 'modelMatrix.resume', defaultMessage: 'Resume' },
  pause: { id: 'modelMatrix.pause', defaultMessage: 'Pause' },
  cancel: { id: 'modelMatrix.cancel', defaultMessage: 'Cancel' },
  dismiss: { id: 'modelMatrix.dismiss', defaultMessage: 'Dismiss' },
  sampling: { id: 'modelMatrix.sampling', defaultMessage: 'Sampling on {name}' },
  delete: { id: 'modelMatrix.delete', defaultMessage: 'Delete from {name}' },
  deleteTitle: { id: 'modelMatrix.deleteTitle', defaultMessage: 'Delete model' },
  deleteMessage: {
    id: 'modelMatrix.deleteMessage',
    defaultMessage: 'Delete {model} ({size}) from {name}? Its files are removed from that Mac’s disk.',
  },
  deleteConfirm: { id: 'modelMatrix.deleteConfirm', defaultMessage: 'Delete' },
  deleteFailed: { id: 'modelMatrix.deleteFailed', defaultMessage: 'Could not delete {model}.' },
  cancelCopyTitle: { id: 'modelMatrix.cancelCopyTitle', defaultMessage: 'Cancel copy' },
  cancelCopyMessage: {
    id: 'modelMatrix.cancelCopyMessage',
    defaultMessage: 'Stop copying {model} to {name}? The partial copy on {name} is deleted.',
  },
  keepCopying: { id: 'modelMatrix.keepCopying', defaultMessage: 'Keep copying' },
  cancelDownloadTitle: { id: 'modelMatrix.cancelDownloadTitle', defaultMessage: 'Cancel download' },
  cancelDownloadMessage: {
    id: 'modelMatrix.cancelDownloadMessage',
    defaultMessage: 'Cancel the download of {model} on {name} and delete its partial files there?',
  },
  keep: { id: 'modelMatrix.keep', defaultMessage: 'Keep' },
})
