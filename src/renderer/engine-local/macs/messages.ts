import { defineMessages } from '../../../i18n/define-messages.ts'

export const myMacsMessages = defineMessages({
  title: { id: 'myMacs.title', defaultMessage: 'My Macs' },
  reconnecting: { id: 'myMacs.reconnecting', defaultMessage: 'Reconnecting… (lost contact with this Mac’s Vesk)' },
  mesh: { id: 'myMacs.mesh', defaultMessage: 'Mesh' },
  intro: {
    id: 'myMacs.intro',
    defaultMessage:
      'Every Mac signed in to your Quorvane Link account. Load models on any of them from the Models tab, and pick where a model runs from the Engine tab.',
  },
  runJob: { id: 'myMacs.runJob', defaultMessage: 'Run a job…' },
  nodesFailed: { id: 'myMacs.nodesFailed', defaultMessage: 'The nodes on your Macs could not be read: {reason}' },
  addAnotherTitle: { id: 'myMacs.addAnotherTitle', defaultMessage: 'Add another Mac' },
  addAnotherBody: {
    id: 'myMacs.addAnotherBody',
    defaultMessage:
      'Sign in to Quorvane Link with the same account on your other Mac. It appears here, and you can run models too big for one Mac across both.',
  },
  thisMac: { id: 'myMacs.thisMac', defaultMessage: 'This Mac' },
  updatedAgo: { id: 'myMacs.updatedAgo', defaultMessage: 'updated {seconds}s ago' },
  chipCores: { id: 'myMacs.chipCores', defaultMessage: '{brand} · {cores}-core GPU' },
  cantRead: { id: 'myMacs.cantRead', defaultMessage: 'Can’t read: {reason}' },
  memory: { id: 'myMacs.memory', defaultMessage: 'Memory' },
  memoryFree: { id: 'myMacs.memoryFree', defaultMessage: '{free} GB available of {total} GB' },
  disk: { id: 'myMacs.disk', defaultMessage: 'Disk' },
  diskFree: { id: 'myMacs.diskFree', defaultMessage: '{free} free of {total}' },
  models: { id: 'myMacs.models', defaultMessage: 'Models' },
  chip: { id: 'myMacs.chip', defaultMessage: 'Chip' },
  nodesHere: {
    id: 'myMacs.nodesHere',
    defaultMessage: '{isSelf, select, true {Nodes on this Mac} other {Nodes on {name}}}',
  },
  openNode: { id: 'myMacs.openNode', defaultMessage: 'Open {name} on the Nodes page' },
  nodeServing: { id: 'myMacs.nodeServing', defaultMessage: 'Serving' },
  nodeLoading: { id: 'myMacs.nodeLoading', defaultMessage: 'Loading' },
  details: { id: 'myMacs.details', defaultMessage: 'Details' },
  account: { id: 'myMacs.account', defaultMessage: 'Account' },
  meshLine: {
    id: 'myMacs.meshLine',
    defaultMessage:
      '{state} · {online, select, true {online} other {offline}} · {count, plural, one {# Mac} other {# Macs}}',
  },
  meshIp: { id: 'myMacs.meshIp', defaultMessage: 'Mesh IP' },
  hostname: { id: 'myMacs.hostname', defaultMessage: 'Hostname' },
  sessions: { id: 'myMacs.sessions', defaultMessage: 'Sessions active' },
  lastPoll: { id: 'myMacs.lastPoll', defaultMessage: 'Last read failed' },
  disconnect: { id: 'myMacs.disconnect', defaultMessage: 'Disconnect' },
  logout: { id: 'myMacs.logout', defaultMessage: 'Log out / Switch account' },
  lets: { id: 'myMacs.lets', defaultMessage: 'Lets your other devices' },
  on: { id: 'myMacs.on', defaultMessage: 'on' },
  off: { id: 'myMacs.off', defaultMessage: 'off' },
  letsUnknown: {
    id: 'myMacs.letsUnknown',
    defaultMessage: 'Its Vesk does not say what she allows — update Vesk there.',
  },
  master: { id: 'myMacs.master', defaultMessage: 'Let my other devices use this Mac' },
  masterHint: {
    id: 'myMacs.masterHint',
    defaultMessage:
      'Only devices signed in to your Quorvane Link account. Choose what they can do on this Mac. “Run jobs other Macs send” is a separate switch below.',
  },
  manageHint: {
    id: 'myMacs.manageHint',
    defaultMessage:
      'Your linked devices can manage models and provider settings, start or steer sessions, stop runs and answer requests for input on this Mac.',
  },
  chatHint: {
    id: 'myMacs.chatHint',
    defaultMessage: 'A model loaded here answers chat started on your other devices.',
  },
  splitHint: {
    id: 'myMacs.splitHint',
    defaultMessage: 'This Mac holds part of a model too big for one Mac, run from another.',
  },
  applyOnReconnect: {
    id: 'myMacs.applyOnReconnect',
    defaultMessage: 'Reconnect this Mac to apply the change to all linked devices.',
  },
  reconnect: { id: 'myMacs.reconnect', defaultMessage: 'Reconnect now' },
  saveFailed: { id: 'myMacs.saveFailed', defaultMessage: 'The switch was not saved' },
})
