import { defineMessages } from '../../../../i18n/define-messages.ts'

export const nodeLineMessages = defineMessages({
  liveLine: { id: 'nodes.liveLine', defaultMessage: '{stage} · {chat}' },
  loadProgress: { id: 'nodes.loadProgress', defaultMessage: '{phase} · {done} of {total} GB' },
  startsIn: {
    id: 'nodes.startsIn',
    defaultMessage: 'Starts in about {duration} · median of {count, plural, one {# load} other {# loads}}',
  },
  firstStart: { id: 'nodes.firstStart', defaultMessage: 'First start not measured yet' },
  loadsUnread: { id: 'nodes.loadsUnread', defaultMessage: 'Load times could not be read: {error}' },
  planning: { id: 'nodes.planning', defaultMessage: 'Measuring your Macs for this way…' },
  readingState: { id: 'nodes.readingState', defaultMessage: 'Reading what serves now…' },
  planFailed: { id: 'nodes.planFailed', defaultMessage: 'No plan for this way: {error}' },
  noPlan: { id: 'nodes.noPlan', defaultMessage: 'Vesk has no plan for this model yet' },
  noSuchWay: { id: 'nodes.noSuchWay', defaultMessage: 'Vesk’s plan for this model has no such way' },
  notConnected: { id: 'nodes.notConnected', defaultMessage: '{mac} is not connected to Quorvane Link' },
  copyFirstThisMac: { id: 'nodes.copyFirstThisMac', defaultMessage: 'Get the model on this Mac first' },
  copyFirst: { id: 'nodes.copyFirst', defaultMessage: 'Copy the model to {mac} first' },
  permissionOff: {
    id: 'nodes.permissionOff',
    defaultMessage: 'Turn on “{permission}” on {mac} first (Quorvane MLX › My Macs)',
  },
  followsNothing: {
    id: 'nodes.followsNothing',
    defaultMessage: 'Serves whatever this Mac’s engine runs; nothing runs there now',
  },
  followsSplit: {
    id: 'nodes.followsSplit',
    defaultMessage: 'Serves whatever this Mac’s engine runs: {model} · split across {count} Macs',
  },
  follows: { id: 'nodes.follows', defaultMessage: 'Serves whatever this Mac’s engine runs: {model}' },
  leftPool: { id: 'nodes.leftPool', defaultMessage: 'No longer in your swarm pool' },
  endpointAlways: { id: 'nodes.endpointAlways', defaultMessage: 'Always available · served by {provider}' },
  cloudAlways: { id: 'nodes.cloudAlways', defaultMessage: 'Always available · billed by {provider}' },
  keyMissingLine: { id: 'nodes.keyMissingLine', defaultMessage: 'Set up {provider} under Providers › Cloud Providers' },
  checking: { id: 'nodes.checking', defaultMessage: 'Checking {provider}…' },
  localServerNotRunning: {
    id: 'nodes.localServerNotRunning',
    defaultMessage: 'Nothing is running at {origin} yet; start the local server',
  },
})
