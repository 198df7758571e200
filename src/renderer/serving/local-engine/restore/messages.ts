import { defineMessages } from '../../../../i18n/define-messages.ts'

export const restoreMessages = defineMessages({
  label: { id: 'mlxRestore.label', defaultMessage: 'Restore' },
  restoring: {
    id: 'mlxRestore.restoring',
    defaultMessage:
      'Restoring {model} {kind, select, single {on this Mac} split {across your Macs} other {on {peer}}}…',
  },
  failed: {
    id: 'mlxRestore.failed',
    defaultMessage:
      'Could not restore {model} {kind, select, single {on this Mac} split {across your Macs} other {on {peer}}}: {reason}',
  },
  unreadable: {
    id: 'mlxRestore.unreadable',
    defaultMessage: 'Could not read what served before the relaunch: {reason}',
  },
  linkDown: { id: 'mlxRestore.linkDown', defaultMessage: 'Quorvane Link is not connected ({detail})' },
  stoppedEarly: { id: 'mlxRestore.stoppedEarly', defaultMessage: 'it stopped before it served' },
  notEnoughMemory: {
    id: 'mlxRestore.notEnoughMemory',
    defaultMessage: 'not enough memory — it needs {need} GB and {free} GB is free for it ({short} GB short)',
  },
  notEnoughMemoryShort: {
    id: 'mlxRestore.notEnoughMemoryShort',
    defaultMessage: 'not enough memory ({short} GB short)',
  },
  notEnoughMemoryPlain: { id: 'mlxRestore.notEnoughMemoryPlain', defaultMessage: 'not enough memory' },
  portTaken: { id: 'mlxRestore.portTaken', defaultMessage: 'port {port} is taken by an engine this Vesk may not stop' },
  otherMac: { id: 'mlxRestore.otherMac', defaultMessage: 'the other Mac' },
  waitingPrevious: {
    id: 'mlxRestore.waitingPrevious',
    defaultMessage: 'The previous split is still shutting down on {node} — Vesk restores it when that finishes',
  },
  tryAgain: { id: 'mlxRestore.tryAgain', defaultMessage: 'Try again' },
  dismiss: { id: 'mlxRestore.dismiss', defaultMessage: 'Dismiss' },
  details: { id: 'mlxRestore.details', defaultMessage: 'Details' },
  hideDetails: { id: 'mlxRestore.hideDetails', defaultMessage: 'Hide details' },
})

export const mountRefusalMessages = defineMessages({
  label: { id: 'mlxMountRefusal.label', defaultMessage: 'Did not start' },
  short: {
    id: 'mlxMountRefusal.short',
    defaultMessage: '{model} needs {need} GB on this Mac and {free} GB is free for it now — {short} GB short.',
  },
  fitsNow: {
    id: 'mlxMountRefusal.fitsNow',
    defaultMessage:
      '{model} did not fit on this Mac when it was asked to start. Memory has changed and it fits now — start it again.',
  },
  details: { id: 'mlxMountRefusal.details', defaultMessage: 'Details' },
  hideDetails: { id: 'mlxMountRefusal.hideDetails', defaultMessage: 'Hide details' },
})
