import { defineMessages } from '../../../i18n/define-messages.ts'

export const tabMessages = defineMessages({
  sections: { id: 'mlxEngine.sections', defaultMessage: 'Engine sections' },
  engine: { id: 'mlxEngine.tabEngine', defaultMessage: 'Engine' },
  macs: { id: 'mlxEngine.tabMacs', defaultMessage: 'My Macs' },
  models: { id: 'mlxEngine.tabModels', defaultMessage: 'Models' },
  sampling: { id: 'mlxEngine.tabSampling', defaultMessage: 'Sampling' },
  memory: { id: 'mlxEngine.tabMemory', defaultMessage: 'Memory' },
  poweredBy: { id: 'mlxEngine.poweredBy', defaultMessage: 'Powered by {engine}' },
})

export const viewMessages = defineMessages({
  statusRetry: { id: 'mlxEngineView.statusRetry', defaultMessage: 'Read again' },
  distributedOwns: { id: 'mlxEngineView.distributedOwns', defaultMessage: 'Split' },
  distributedOwnsText: {
    id: 'mlxEngineView.distributedOwnsText',
    defaultMessage: 'The split owns this Mac. Run on this Mac, under Run it below, stops the split first.',
  },
  servingDistributed: { id: 'mlxEngineView.servingDistributed', defaultMessage: 'Serving across Macs' },
  servingRemote: { id: 'mlxEngineView.servingRemote', defaultMessage: 'Serving on {peer}' },
  splitUnreadPending: {
    id: 'mlxEngineView.splitUnreadPending',
    defaultMessage: 'Reading whether a split serves this Mac…',
  },
  splitUnreadFailed: {
    id: 'mlxEngineView.splitUnreadFailed',
    defaultMessage: 'Could not read whether a split serves this Mac: {error}',
  },
  engineDetails: { id: 'mlxEngineView.engineDetails', defaultMessage: 'Engine details' },
  thisMacEngine: { id: 'mlxEngineView.thisMacEngine', defaultMessage: 'This Mac’s engine' },
  thisMacEngineStopped: { id: 'mlxEngineView.thisMacEngineStopped', defaultMessage: 'This Mac’s engine · not running' },
  detailsElsewhereRemote: {
    id: 'mlxEngineView.detailsElsewhereRemote',
    defaultMessage:
      'Chat is served by the engine on {peer} — its figures are in the tile above. These rows are this Mac’s own engine.',
  },
  detailsElsewhereSplit: {
    id: 'mlxEngineView.detailsElsewhereSplit',
    defaultMessage:
      'Chat is served by the split across your Macs — its figures are in the tile above. These rows are this Mac’s own single engine.',
  },
  memoryOn: { id: 'mlxEngineView.memoryOn', defaultMessage: 'Memory on {mac}' },
  memoryReading: { id: 'mlxEngineView.memoryReading', defaultMessage: 'Reading its memory…' },
  memoryPeerUnlisted: {
    id: 'mlxEngineView.memoryPeerUnlisted',
    defaultMessage: '{mac} is not among the Macs Quorvane Link lists',
  },
  memoryUnread: { id: 'mlxEngineView.memoryUnread', defaultMessage: 'Memory unmeasured: {error}' },
  stopRemote: { id: 'mlxEngineView.stopRemote', defaultMessage: 'Stop' },
  stopRemoteAction: { id: 'mlxEngineView.stopRemoteAction', defaultMessage: 'Stop serving from {peer}' },
  unmountAction: { id: 'mlxEngineView.unmountAction', defaultMessage: 'Unmount' },
  remountAction: { id: 'mlxEngineView.remountAction', defaultMessage: 'Remount' },
  stopRemoteFailed: {
    id: 'mlxEngineView.stopRemoteFailed',
    defaultMessage: 'Could not stop serving from the other Mac.',
  },
  mountBlocked: { id: 'mlxEngineView.mountBlocked', defaultMessage: 'Mount blocked' },
  planningMargin: { id: 'mlxEngineView.planningMargin', defaultMessage: 'Planning margin' },
  memoryPressure: { id: 'mlxEngineView.memoryPressure', defaultMessage: 'Memory pressure' },
  memoryPressureWarn: {
    id: 'mlxEngineView.memoryPressureWarn',
    defaultMessage: 'macOS reports memory pressure at the warning level on this Mac.',
  },
  memoryPressureCritical: {
    id: 'mlxEngineView.memoryPressureCritical',
    defaultMessage: 'macOS reports critical memory pressure on this Mac.',
  },
  memoryGuardRefused: {
    id: 'mlxEngineView.memoryGuardRefused',
    defaultMessage:
      'The memory guard refused a {tokens}-token request {when}: it does not fit in the memory this Mac leaves the engine.',
  },
  memoryGuardRefusedBusy: {
    id: 'mlxEngineView.memoryGuardRefusedBusy',
    defaultMessage:
      'The memory guard refused a {tokens}-token request {when}: other apps hold more memory than usual right now.',
  },
  memoryGuardRefusedUnsized: {
    id: 'mlxEngineView.memoryGuardRefusedUnsized',
    defaultMessage: 'The memory guard refused a request {when}: it did not fit in memory.',
  },
  memoryGuardColdRequeue: {
    id: 'mlxEngineView.memoryGuardColdRequeue',
    defaultMessage:
      'The memory guard re-read a {tokens}-token prompt from scratch instead of from its cache {when}, so it would fit in memory.',
  },
  memoryGuardColdRequeueUnsized: {
    id: 'mlxEngineView.memoryGuardColdRequeueUnsized',
    defaultMessage:
      'The memory guard re-read a prompt from scratch instead of from its cache {when}, so it would fit in memory.',
  },
  memoryGuardWhose: {
    id: 'mlxEngineView.memoryGuardWhose',
    defaultMessage: 'The engine held {engine} and other apps {others}.',
  },
  gateServing: { id: 'mlxEngineView.gateServing', defaultMessage: 'serving' },
  osLevelUnread: { id: 'mlxEngineView.osLevelUnread', defaultMessage: 'macOS memory level unread: {error}' },
  mountFailed: { id: 'mlxEngineView.mountFailed', defaultMessage: 'Mount failed' },
  keptPickMissingLabel: { id: 'mlxEngineView.keptPickMissingLabel', defaultMessage: 'Picked model not found' },
  keptPickMissing: {
    id: 'mlxEngineView.keptPickMissing',
    defaultMessage:
      'The model you picked last, {model}, is not in this Mac’s models folder. Nothing was picked in its place — pick the model to mount.',
  },
  pickThenRun: {
    id: 'mlxEngineView.pickThenRun',
    defaultMessage:
      'Pick a model, then start it in Run it below — on this Mac, on another of your Macs, or split across them.',
  },
  samplingOn: { id: 'mlxEngineView.samplingOn', defaultMessage: 'Profiles on' },
  settingsFailed: { id: 'mlxEngineView.settingsFailed', defaultMessage: 'Could not read the engine settings.' },
  engineCard: { id: 'mlxEngineView.engineCard', defaultMessage: 'Engine' },
  engineStatus: { id: 'mlxEngineView.engineStatus', defaultMessage: 'Engine status' },
  contextLength: { id: 'mlxEngineView.contextLength', defaultMessage: 'Context length' },
  inFlight: { id: 'mlxEngineView.inFlight', defaultMessage: 'In flight' },
  inFlightUnknown: { id: 'mlxEngineView.inFlightUnknown', defaultMessage: 'unknown' },
  inFlightUnknownWhy: { id: 'mlxEngineView.inFlightUnknownWhy', defaultMessage: 'unknown — {error}' },
  mountGate: { id: 'mlxEngineView.mountGate', defaultMessage: 'Mount gate' },
  gateAllow: { id: 'mlxEngineView.gateAllow', defaultMessage: 'allow' },
  gateWarn: { id: 'mlxEngineView.gateWarn', defaultMessage: 'warn' },
  gateBlock: { id: 'mlxEngineView.gateBlock', defaultMessage: 'block' },
  toolCallParser: { id: 'mlxEngineView.toolCallParser', defaultMessage: 'Tool-call parser' },
  processId: { id: 'mlxEngineView.processId', defaultMessage: 'PID' },
  baseUrl: { id: 'mlxEngineView.baseUrl', defaultMessage: 'Base URL' },
  portConfigured: { id: 'mlxEngineView.portConfigured', defaultMessage: 'Port (configured)' },
  spawnCommand: { id: 'mlxEngineView.spawnCommand', defaultMessage: 'Spawn command' },
  engineUnreachable: { id: 'mlxEngineView.engineUnreachable', defaultMessage: 'Engine unreachable' },
  statusFailed: { id: 'mlxEngineView.statusFailed', defaultMessage: 'Could not read the engine status.' },
  partialDownload: { id: 'mlxEngineView.partialDownload', defaultMessage: 'partial download' },
  modelToMount: { id: 'mlxEngineView.modelToMount', defaultMessage: 'Model to mount' },
  clearModel: { id: 'mlxEngineView.clearModel', defaultMessage: 'Clear model selection' },
  clearModelTitle: { id: 'mlxEngineView.clearModelTitle', defaultMessage: 'Clear the selection' },
  servingNow: { id: 'mlxEngineView.servingNow', defaultMessage: 'Serving' },
  servedModel: { id: 'mlxEngineView.servedModel', defaultMessage: 'Served model' },
  noModel: { id: 'mlxEngineView.noModel', defaultMessage: 'no model mounted' },
  probeFailed: { id: 'mlxEngineView.probeFailed', defaultMessage: 'Probe failed: {error}' },
  memoryInUse: { id: 'mlxEngineView.memoryInUse', defaultMessage: 'Unified memory in use' },
  memoryAvailable: { id: 'mlxEngineView.memoryAvailable', defaultMessage: '{available} GB available of {total} GB' },
  memoryReclaimable: {
    id: 'mlxEngineView.memoryReclaimable',
    defaultMessage: '({reclaimable} GB is reclaimable file cache)',
  },
  restartRequired: { id: 'mlxEngineView.restartRequired', defaultMessage: 'Restart required' },
  restartRequiredText: {
    id: 'mlxEngineView.restartRequiredText',
    defaultMessage: 'Settings changed — remount to apply.',
  },
  remountFailed: { id: 'mlxEngineView.remountFailed', defaultMessage: 'Remount failed.' },
  mountNotDone: { id: 'mlxEngineView.mountNotDone', defaultMessage: 'Mount failed.' },
  unmountFailed: { id: 'mlxEngineView.unmountFailed', defaultMessage: 'Unmount failed.' },
})
