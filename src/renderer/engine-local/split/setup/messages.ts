import { defineMessages } from '../../../../i18n/define-messages.ts'

export const setupMessages = defineMessages({
  title: { id: 'mlxDistributedSetup.title', defaultMessage: 'Set up the split' },
  intro: {
    id: 'mlxDistributedSetup.intro',
    defaultMessage:
      'Pick your other Mac. Vesk asks both Macs over Quorvane Link and fills in the link, RDMA, backend, models, ports and Python.',
  },
  peer: { id: 'mlxDistributedSetup.peer', defaultMessage: 'Other Mac (ssh alias or host)' },
  peerPlaceholder: { id: 'mlxDistributedSetup.peerPlaceholder', defaultMessage: 'ssh alias' },
  overSsh: { id: 'mlxDistributedSetup.overSsh', defaultMessage: 'Advanced: a Mac over ssh' },
  overSshMeta: { id: 'mlxDistributedSetup.overSshMeta', defaultMessage: 'for a Mac that is not on Quorvane Link' },
  detect: { id: 'mlxDistributedSetup.detect', defaultMessage: 'Detect' },
  detecting: { id: 'mlxDistributedSetup.detecting', defaultMessage: 'Probing this Mac and {peer} over ssh…' },
  detectingLink: {
    id: 'mlxDistributedSetup.detectingLink',
    defaultMessage: 'Probing this Mac and {peer} over Quorvane Link…',
  },
  headless: { id: 'mlxDistributedSetup.headless', defaultMessage: 'Headless (ssh)' },
  viaLink: { id: 'mlxDistributedSetup.viaLink', defaultMessage: 'Quorvane Link · {node}' },
  answering: { id: 'mlxDistributedSetup.answering', defaultMessage: 'Answering from ~/.ssh/config' },
  noneAnswering: {
    id: 'mlxDistributedSetup.noneAnswering',
    defaultMessage: 'No alias in ~/.ssh/config answered a non-interactive ssh.',
  },
  probed: {
    id: 'mlxDistributedSetup.probed',
    defaultMessage: 'Probed {count, plural, one {# node} other {# nodes}} in {ms} ms',
  },
  gapsTitle: {
    id: 'mlxDistributedSetup.gapsTitle',
    defaultMessage: '{count, plural, one {# value not found} other {# values not found}}',
  },
  backend: { id: 'mlxDistributedSetup.backend', defaultMessage: 'Backend' },
  model: { id: 'mlxDistributedSetup.model', defaultMessage: 'Model' },
  modelPick: { id: 'mlxDistributedSetup.modelPick', defaultMessage: 'Pick a model' },
  everyNode: { id: 'mlxDistributedSetup.everyNode', defaultMessage: 'on every node' },
  missingOn: { id: 'mlxDistributedSetup.missingOn', defaultMessage: 'missing on {nodes}' },
  differsOn: { id: 'mlxDistributedSetup.differsOn', defaultMessage: 'differs on {nodes}' },
  manifestAgree: { id: 'mlxDistributedSetup.manifestAgree', defaultMessage: 'SHA256SUMS agree' },
  manifestDiffer: { id: 'mlxDistributedSetup.manifestDiffer', defaultMessage: 'SHA256SUMS differ' },
  apiPort: { id: 'mlxDistributedSetup.apiPort', defaultMessage: 'API port' },
  coordinatorPort: { id: 'mlxDistributedSetup.coordinatorPort', defaultMessage: 'Coordinator port' },
  thisMac: { id: 'mlxDistributedSetup.thisMac', defaultMessage: 'this Mac' },
  unreachable: { id: 'mlxDistributedSetup.unreachable', defaultMessage: 'not reachable' },
  memory: { id: 'mlxDistributedSetup.memory', defaultMessage: '{available} of {total} GB available' },
  advanced: { id: 'mlxDistributedSetup.advanced', defaultMessage: 'Advanced' },
  advancedMeta: {
    id: 'mlxDistributedSetup.advancedMeta',
    defaultMessage: 'every field, editable — a Python of your own, another model folder, ports',
  },
  save: { id: 'mlxDistributedSetup.save', defaultMessage: 'Save and provision' },
  cancel: { id: 'mlxDistributedSetup.cancel', defaultMessage: 'Cancel' },
  stillEmpty: {
    id: 'mlxDistributedSetup.stillEmpty',
    defaultMessage: 'Save needs every value above; resolve the red ones or set them under Advanced.',
  },
  errorDetect: { id: 'mlxDistributedSetup.error.detect', defaultMessage: 'Detect failed' },
  errorSave: { id: 'mlxDistributedSetup.error.save', defaultMessage: 'Save failed' },
  errorCandidates: { id: 'mlxDistributedSetup.error.candidates', defaultMessage: 'ssh aliases unreadable' },
  linkPick: { id: 'mlxDistributedSetup.link.pick', defaultMessage: 'The other Mac' },
  linkNotConnected: { id: 'mlxDistributedSetup.link.notConnected', defaultMessage: 'Quorvane Link is not connected' },
  linkNone: {
    id: 'mlxDistributedSetup.link.none',
    defaultMessage: 'No other Mac of this account is on Quorvane Link right now.',
  },
  linkDetectWith: { id: 'mlxDistributedSetup.link.detectWith', defaultMessage: 'Detect with this Mac' },
  linkServingOffMyMacs: {
    id: 'mlxDistributedSetup.link.servingOffMyMacs',
    defaultMessage:
      'Turn on “Let my other devices use this Mac › Run part of a split model” on {name} (Quorvane MLX › My Macs there).',
  },
})

export const setupFieldLabels = defineMessages({
  tbInterface: { id: 'mlxDistributedSetup.field.tbInterface', defaultMessage: 'Interface' },
  tbIp: { id: 'mlxDistributedSetup.field.tbIp', defaultMessage: 'Link IPv4' },
  tbNetmask: { id: 'mlxDistributedSetup.field.tbNetmask', defaultMessage: 'Netmask' },
  tbService: { id: 'mlxDistributedSetup.field.tbService', defaultMessage: 'Network service' },
  rdmaDevice: { id: 'mlxDistributedSetup.field.rdmaDevice', defaultMessage: 'RDMA device' },
  python: { id: 'mlxDistributedSetup.field.python', defaultMessage: 'Python' },
  pipelinePython: { id: 'mlxDistributedSetup.field.pipelinePython', defaultMessage: 'Pipeline Python' },
  modelDir: { id: 'mlxDistributedSetup.field.modelDir', defaultMessage: 'Model folder' },
})

export const environmentLabels = defineMessages({
  ready: { id: 'mlxDistributedSetup.env.ready', defaultMessage: 'ready' },
  absent: { id: 'mlxDistributedSetup.env.absent', defaultMessage: 'built at Save' },
  broken: { id: 'mlxDistributedSetup.env.broken', defaultMessage: 'rebuilt at Save' },
  noUv: { id: 'mlxDistributedSetup.env.noUv', defaultMessage: 'no uv' },
})

export const peerStateLabels = defineMessages({
  ready: { id: 'mlxDistributedSetup.link.state.ready', defaultMessage: 'Ready' },
  servingDisabled: { id: 'mlxDistributedSetup.link.state.servingDisabled', defaultMessage: 'Serving is off there' },
  notServed: { id: 'mlxDistributedSetup.link.state.notServed', defaultMessage: 'Its Vesk cannot serve' },
  offline: { id: 'mlxDistributedSetup.link.state.offline', defaultMessage: 'Offline' },
  unreachable: { id: 'mlxDistributedSetup.link.state.unreachable', defaultMessage: 'Unreachable' },
  unreadable: { id: 'mlxDistributedSetup.link.state.unreadable', defaultMessage: 'Answered, unreadable' },
})
