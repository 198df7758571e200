import { defineMessages } from '../../../../i18n/define-messages.ts'

export const nodeKindMessages = defineMessages({
  mlx: { id: 'nodes.kindMlx', defaultMessage: 'MLX' },
  cloud: { id: 'nodes.kindCloud', defaultMessage: 'Cloud' },
  endpoint: { id: 'nodes.kindEndpoint', defaultMessage: 'Endpoint' },
})

export const nodeWhereMessages = defineMessages({
  thisMac: { id: 'nodes.whereThisMac', defaultMessage: 'This Mac' },
  split: { id: 'nodes.whereSplit', defaultMessage: 'Split · {count, plural, one {# Mac} other {# Macs}}' },
})

export const nodeStateMessages = defineMessages({
  serving: { id: 'nodes.stateServing', defaultMessage: 'Serving' },
  loading: { id: 'nodes.stateLoading', defaultMessage: 'Loading' },
  waiting: { id: 'nodes.stateWaiting', defaultMessage: 'Waiting to load' },
  notLoaded: { id: 'nodes.stateNotLoaded', defaultMessage: 'Not loaded' },
  otherWay: { id: 'nodes.stateOtherWay', defaultMessage: 'Another way is running' },
  needsStep: { id: 'nodes.stateNeedsStep', defaultMessage: 'Needs a step' },
  cantRun: { id: 'nodes.stateCantRun', defaultMessage: 'Can’t run' },
  heldByBuild: { id: 'nodes.stateHeldByBuild', defaultMessage: 'Held by a build' },
  follows: { id: 'nodes.stateFollows', defaultMessage: 'Follows this Mac' },
  unknown: { id: 'nodes.stateUnknown', defaultMessage: 'State unknown' },
  ready: { id: 'nodes.stateReady', defaultMessage: 'Ready' },
  keyMissing: { id: 'nodes.stateKeyMissing', defaultMessage: 'Key missing' },
  lastCallFailed: { id: 'nodes.stateLastCallFailed', defaultMessage: 'Last call failed' },
})
