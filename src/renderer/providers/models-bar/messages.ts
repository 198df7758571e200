import { defineMessages } from '../../../i18n/define-messages.ts'

export const modelsBottomBarMessages = defineMessages({
  servedChip: { id: 'modelsBottomBar.servedChip', defaultMessage: '{model} · {where}' },
  servedChipNotRunning: { id: 'modelsBottomBar.servedChipNotRunning', defaultMessage: '{model} · not running' },
  routeChip: { id: 'modelsBottomBar.routeChip', defaultMessage: '{route} · {node}' },
  ownNodes: { id: 'modelsBottomBar.ownNodes', defaultMessage: 'This chat’s nodes' },
  nodeRemoved: { id: 'modelsBottomBar.nodeRemoved', defaultMessage: 'Node removed: pick a model' },
  strategyRemoved: { id: 'modelsBottomBar.strategyRemoved', defaultMessage: 'Strategy removed: pick a model' },
  selectModel: { id: 'modelsBottomBar.selectModel', defaultMessage: 'Select Model' },
  currentModel: { id: 'modelsBottomBar.currentModel', defaultMessage: 'Current model' },
  checking: { id: 'modelsBottomBar.checking', defaultMessage: 'Checking…' },
  changeModel: { id: 'modelsBottomBar.changeModel', defaultMessage: 'Change Model' },
  changeProvider: { id: 'modelsBottomBar.changeProvider', defaultMessage: 'Change provider' },
  useCloudInstead: { id: 'modelsBottomBar.useCloudInstead', defaultMessage: 'Use a cloud provider instead' },
  useCloudInsteadHint: { id: 'modelsBottomBar.useCloudInsteadHint', defaultMessage: 'Leaves {model} for this chat' },
  swarmDocs: { id: 'modelsBottomBar.swarmDocs', defaultMessage: 'Documentation' },
  quorvaneWebsite: { id: 'modelsBottomBar.quorvaneWebsite', defaultMessage: 'Quorvane website' },
  localModelSettings: { id: 'modelsBottomBar.localModelSettings', defaultMessage: 'Local Model Settings' },
  localModelSettingsTitle: {
    id: 'modelsBottomBar.localModelSettingsTitle',
    defaultMessage: 'Local Model Settings — {modelName}',
  },
  resolvedModel: { id: 'modelsBottomBar.resolvedModel', defaultMessage: 'Resolved model' },
  close: { id: 'modelsBottomBar.close', defaultMessage: 'Close' },
  servedWhere: { id: 'modelsBottomBar.servedWhere', defaultMessage: '{phase} on {where}' },
  servedWhereOtherMarlo: {
    id: 'modelsBottomBar.servedWhereOtherMarlo',
    defaultMessage: '{phase} on {where} · run by another Vesk',
  },
  servedNotRunning: {
    id: 'modelsBottomBar.servedNotRunning',
    defaultMessage: 'Not running — start it from the Engine',
  },
  servedContext: { id: 'modelsBottomBar.servedContext', defaultMessage: '{tokens}-token context' },
  servedContextSplit: {
    id: 'modelsBottomBar.servedContextSplit',
    defaultMessage: '{tokens} context on this split — sized from the memory free when it started; restart it to grow',
  },
  nodeRemovedMenu: { id: 'modelsBottomBar.nodeRemovedMenu', defaultMessage: 'The node this chat ran on was removed.' },
  strategyRemovedMenu: {
    id: 'modelsBottomBar.strategyRemovedMenu',
    defaultMessage: 'The strategy this chat ran on was removed.',
  },
  addNode: { id: 'modelsBottomBar.addNode', defaultMessage: 'Add a node' },
  addNodeHint: {
    id: 'modelsBottomBar.addNodeHint',
    defaultMessage: 'Opens Nodes, where you make one from a model you have',
  },
  openEngine: { id: 'modelsBottomBar.openEngine', defaultMessage: 'Open Engine' },
  openEngineHint: { id: 'modelsBottomBar.openEngineHint', defaultMessage: 'Change the model or the Mac it runs on' },
  servedSplitStopped: { id: 'modelsBottomBar.servedSplitStopped', defaultMessage: 'Stopped on {where} — {reason}' },
  chatNodesRefused: { id: 'modelsBottomBar.chatNodesRefused', defaultMessage: 'This chat’s nodes were not changed' },
})

export const phaseMessages = defineMessages({
  unloaded: { id: 'modelsBottomBar.phase.unloaded', defaultMessage: 'Not loaded' },
  idle: { id: 'modelsBottomBar.phase.idle', defaultMessage: 'Idle' },
  loading: { id: 'modelsBottomBar.phase.loading', defaultMessage: 'Loading' },
  reading: { id: 'modelsBottomBar.phase.reading', defaultMessage: 'Reading a prompt' },
  writing: { id: 'modelsBottomBar.phase.writing', defaultMessage: 'Writing' },
  held: { id: 'modelsBottomBar.phase.held', defaultMessage: 'Queued' },
  failed: { id: 'modelsBottomBar.phase.failed', defaultMessage: 'Failed' },
  unknown: { id: 'modelsBottomBar.phase.unknown', defaultMessage: 'State unknown' },
  reconnecting: { id: 'modelsBottomBar.phase.reconnecting', defaultMessage: 'Reconnecting' },
  splitStopped: { id: 'modelsBottomBar.phase.splitStopped', defaultMessage: 'Split stopped' },
})

export const workMessages = defineMessages({
  helper: { id: 'modelsBottomBar.work.helper', defaultMessage: 'Busy with Vesk’s own work' },
  others: { id: 'modelsBottomBar.work.others', defaultMessage: 'Serving other work' },
  shared: { id: 'modelsBottomBar.work.shared', defaultMessage: 'Shared with other work' },
  unattributed: { id: 'modelsBottomBar.work.unattributed', defaultMessage: 'Busy, whose work unknown' },
})
