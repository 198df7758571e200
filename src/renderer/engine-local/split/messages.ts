import { defineMessages } from '../../../i18n/define-messages.ts'

export const panelMessages = defineMessages({
  title: { id: 'mlxDistributed.title', defaultMessage: 'Split across your Macs' },
  reading: { id: 'mlxDistributed.reading', defaultMessage: 'Reading the split…' },
  unreadable: { id: 'mlxDistributed.unreadable', defaultMessage: 'Status unreadable' },
  retry: { id: 'mlxDistributed.retry', defaultMessage: 'Retry' },
  factModel: { id: 'mlxDistributed.fact.model', defaultMessage: 'Model' },
  factBaseUrl: { id: 'mlxDistributed.fact.baseUrl', defaultMessage: 'Base URL' },
  factContextLimit: { id: 'mlxDistributed.fact.contextLimit', defaultMessage: 'Context limit' },
  factRunner: { id: 'mlxDistributed.fact.runner', defaultMessage: 'Runner' },
  factRestarts: { id: 'mlxDistributed.fact.restarts', defaultMessage: 'Restarts' },
  lastError: { id: 'mlxDistributed.lastError', defaultMessage: 'Last error' },
  actionPreflight: { id: 'mlxDistributed.action.preflight', defaultMessage: 'Preflight (dry run)' },
  repairLink: { id: 'mlxDistributed.repairLink', defaultMessage: 'Repair the Thunderbolt link if a JACCL check fails' },
  preflightWhileRunning: {
    id: 'mlxDistributed.preflightWhileRunning',
    defaultMessage: 'Stop the split to run a dry run: its ranks hold the ports and memory a dry run checks.',
  },
  preflightNeedsSetup: {
    id: 'mlxDistributed.preflightNeedsSetup',
    defaultMessage: 'Set up the split first: a dry run checks the Macs it names.',
  },
  preflightNeedsFields: {
    id: 'mlxDistributed.preflightNeedsFields',
    defaultMessage: 'Fill in the empty fields below first: a dry run checks what they name.',
  },
  preflightTitle: { id: 'mlxDistributed.preflightTitle', defaultMessage: 'Preflight' },
  preflightNone: {
    id: 'mlxDistributed.preflightNone',
    defaultMessage:
      'No preflight has run yet. A dry run checks every node (reachability, memory, the model, Python, the Thunderbolt link, ports) and plans the layers per node without launching anything.',
  },
  configTitle: { id: 'mlxDistributed.configTitle', defaultMessage: 'Configuration' },
  configNone: { id: 'mlxDistributed.configNone', defaultMessage: 'No split is set up yet.' },
  setUp: { id: 'mlxDistributed.setUp', defaultMessage: 'Set up' },
  detectAgain: { id: 'mlxDistributed.detectAgain', defaultMessage: 'Detect again' },
  advanced: { id: 'mlxDistributed.advanced', defaultMessage: 'Advanced' },
  advancedMeta: { id: 'mlxDistributed.advancedMeta', defaultMessage: 'every field of the saved configuration' },
  save: { id: 'mlxDistributed.save', defaultMessage: 'Save configuration' },
  revert: { id: 'mlxDistributed.revert', defaultMessage: 'Revert' },
  missing: { id: 'mlxDistributed.missing', defaultMessage: 'Still empty: {fields}' },
  errorPreflight: { id: 'mlxDistributed.error.preflight', defaultMessage: 'Preflight error' },
  errorSave: { id: 'mlxDistributed.error.save', defaultMessage: 'Save error' },
  errorUseMarloRunner: {
    id: 'mlxDistributed.error.useMarloRunner',
    defaultMessage: 'Could not hand this runner to Vesk',
  },
  errorPlanAt: { id: 'mlxDistributed.error.planAt', defaultMessage: 'Could not plan the split at that reserve' },
})

export const nodeMessages = defineMessages({
  nodes: { id: 'mlxDistributed.nodes', defaultMessage: 'Nodes' },
  rank: { id: 'mlxDistributed.rank', defaultMessage: 'rank {rank}' },
  layers: {
    id: 'mlxDistributed.layers',
    defaultMessage: 'Layers {first}–{last} · {count, plural, one {# layer} other {# layers}}',
  },
  shard: { id: 'mlxDistributed.shard', defaultMessage: 'Shard {index} of {count}' },
  noLayers: { id: 'mlxDistributed.noLayers', defaultMessage: 'Layers not reported' },
  available: { id: 'mlxDistributed.available', defaultMessage: '{available} of {total} GB available' },
  speedUnknown: { id: 'mlxDistributed.speedUnknown', defaultMessage: 'speed not reported' },
})

export const eventLabels = defineMessages({
  preflight: { id: 'mlxDistributed.event.preflight', defaultMessage: 'Preflight' },
  linkRepaired: { id: 'mlxDistributed.event.linkRepaired', defaultMessage: 'Link repaired' },
  launched: { id: 'mlxDistributed.event.launched', defaultMessage: 'Launched' },
  ready: { id: 'mlxDistributed.event.ready', defaultMessage: 'Ready' },
  startFailed: { id: 'mlxDistributed.event.startFailed', defaultMessage: 'Start failed' },
  rankDied: { id: 'mlxDistributed.event.rankDied', defaultMessage: 'Rank died' },
  rankFrozen: { id: 'mlxDistributed.event.rankFrozen', defaultMessage: 'Rank frozen' },
  hang: { id: 'mlxDistributed.event.hang', defaultMessage: 'Hang detected' },
  streamWithoutDone: { id: 'mlxDistributed.event.streamWithoutDone', defaultMessage: 'Stream without [DONE]' },
  restart: { id: 'mlxDistributed.event.restart', defaultMessage: 'Restart' },
  breakerOpen: { id: 'mlxDistributed.event.breakerOpen', defaultMessage: 'Restart breaker open' },
  watchdogWarn: { id: 'mlxDistributed.event.watchdogWarn', defaultMessage: 'Memory warning' },
  watchdogCritical: { id: 'mlxDistributed.event.watchdogCritical', defaultMessage: 'Memory critical' },
  watchdogBlind: { id: 'mlxDistributed.event.watchdogBlind', defaultMessage: 'Memory unreadable' },
  admissionClosed: { id: 'mlxDistributed.event.admissionClosed', defaultMessage: 'Admission closed' },
  admissionOpened: { id: 'mlxDistributed.event.admissionOpened', defaultMessage: 'Admission opened' },
  stopRequested: { id: 'mlxDistributed.event.stopRequested', defaultMessage: 'Stop requested' },
  stopped: { id: 'mlxDistributed.event.stopped', defaultMessage: 'Stopped' },
  orphanReclaimed: { id: 'mlxDistributed.event.orphanReclaimed', defaultMessage: 'Orphan reclaimed' },
  localNetworkBlocked: { id: 'mlxDistributed.event.localNetworkBlocked', defaultMessage: 'Local network blocked' },
  runnerUpdating: { id: 'mlxDistributed.event.runnerUpdating', defaultMessage: 'Updating the runner' },
  runnerUpdated: { id: 'mlxDistributed.event.runnerUpdated', defaultMessage: 'Runner updated' },
  runnerUpdateFailed: { id: 'mlxDistributed.event.runnerUpdateFailed', defaultMessage: 'Runner update failed' },
  memoryCompacted: { id: 'mlxDistributed.event.memoryCompacted', defaultMessage: 'Memory freed' },
  compactionSkipped: { id: 'mlxDistributed.event.compactionSkipped', defaultMessage: 'Make room skipped' },
})

export const fieldLabels = defineMessages({
  modelId: { id: 'mlxDistributed.field.modelId', defaultMessage: 'Model' },
  backend: { id: 'mlxDistributed.field.backend', defaultMessage: 'Backend' },
  port: { id: 'mlxDistributed.field.port', defaultMessage: 'API port' },
  coordinatorPort: { id: 'mlxDistributed.field.coordinatorPort', defaultMessage: 'Coordinator port' },
  nodes: { id: 'mlxDistributed.field.nodes', defaultMessage: 'at least 2 nodes' },
  name: { id: 'mlxDistributed.field.name', defaultMessage: 'Name' },
  ssh: { id: 'mlxDistributed.field.ssh', defaultMessage: 'ssh alias' },
  tbIp: { id: 'mlxDistributed.field.tbIp', defaultMessage: 'Thunderbolt IPv4' },
  tbNetmask: { id: 'mlxDistributed.field.tbNetmask', defaultMessage: 'Netmask' },
  tbInterface: { id: 'mlxDistributed.field.tbInterface', defaultMessage: 'Thunderbolt interface' },
  tbService: { id: 'mlxDistributed.field.tbService', defaultMessage: 'Network service' },
  rdmaDevice: { id: 'mlxDistributed.field.rdmaDevice', defaultMessage: 'RDMA device' },
  python: { id: 'mlxDistributed.field.python', defaultMessage: 'Python (mlx + mlx_lm)' },
  pipelinePython: { id: 'mlxDistributed.field.pipelinePython', defaultMessage: 'Pipeline Python (optional)' },
  modelDir: { id: 'mlxDistributed.field.modelDir', defaultMessage: 'Model folder on this node' },
  context: { id: 'mlxDistributed.field.context', defaultMessage: 'Context (tokens)' },
  slots: { id: 'mlxDistributed.field.slots', defaultMessage: 'Slots (pipeline runner)' },
  planReserve: { id: 'mlxDistributed.field.planReserve', defaultMessage: 'Plan reserve (% of RAM)' },
  restart: { id: 'mlxDistributed.field.restart', defaultMessage: 'Restart after a rank dies or hangs' },
})

export const pressureLabels = defineMessages({
  normal: { id: 'mlxDistributed.pressure.normal', defaultMessage: 'Pressure normal' },
  warn: { id: 'mlxDistributed.pressure.warn', defaultMessage: 'Pressure warn' },
  critical: { id: 'mlxDistributed.pressure.critical', defaultMessage: 'Pressure critical' },
})

export const verdictLabels = defineMessages({
  pass: { id: 'mlxDistributed.verdict.pass', defaultMessage: 'pass' },
  warn: { id: 'mlxDistributed.verdict.warn', defaultMessage: 'warn' },
  fail: { id: 'mlxDistributed.verdict.fail', defaultMessage: 'fail' },
})

export const contextSourceLabels = defineMessages({
  requested: { id: 'mlxDistributed.source.requested', defaultMessage: 'requested' },
  derived: { id: 'mlxDistributed.source.derived', defaultMessage: 'derived' },
})

export const provisionLabels = defineMessages({
  running: { id: 'mlxDistributed.provision.running', defaultMessage: 'Provisioning' },
  done: { id: 'mlxDistributed.provision.done', defaultMessage: 'Ready' },
  failed: { id: 'mlxDistributed.provision.failed', defaultMessage: 'Failed' },
  skipped: { id: 'mlxDistributed.provision.skipped', defaultMessage: 'Your own Python' },
})

export const roomMessages = defineMessages({
  failed: { id: 'mlxDistributed.room.failed', defaultMessage: 'Make room failed' },
  budgetLine: {
    id: 'mlxDistributed.room.budgetLine',
    defaultMessage: 'Split budget {budget} GB (GPU limit {ceiling} · available {available})',
  },
  budgetLineCompacted: {
    id: 'mlxDistributed.room.budgetLineCompacted',
    defaultMessage: 'Split budget {budget} GB (GPU limit {ceiling} · available after compaction {available})',
  },
  freeMemory: { id: 'mlxDistributed.room.freeMemory', defaultMessage: 'Free memory automatically' },
  makeRoom: { id: 'mlxDistributed.room.makeRoom', defaultMessage: 'Make room' },
  hint: {
    id: 'mlxDistributed.room.hint',
    defaultMessage: 'Asks macOS to reclaim memory: idle apps are compressed and caches dropped. Nothing is quit.',
  },
  freed: { id: 'mlxDistributed.room.freed', defaultMessage: 'Freed {gib} GB' },
  freedNothing: { id: 'mlxDistributed.room.freedNothing', defaultMessage: 'Nothing freed ({gib} GB less)' },
  refused: { id: 'mlxDistributed.room.refused', defaultMessage: 'Make room did not run' },
  shortBy: {
    id: 'mlxDistributed.room.shortBy',
    defaultMessage: 'Short by {gib} GB — Make room, or close apps: {apps}',
  },
  shortByNoApps: {
    id: 'mlxDistributed.room.shortByNoApps',
    defaultMessage: 'Short by {gib} GB — Make room, or close apps',
  },
})

export const layerMessages = defineMessages({
  title: { id: 'mlxDistributed.split.title', defaultMessage: 'Layer split' },
  layers: { id: 'mlxDistributed.split.layers', defaultMessage: '{split} layers' },
  reserve: { id: 'mlxDistributed.split.reserve', defaultMessage: 'reserve {pct}% of RAM' },
  sourceDefault: { id: 'mlxDistributed.split.sourceDefault', defaultMessage: 'Vesk’s default' },
  sourceModel: { id: 'mlxDistributed.split.sourceModel', defaultMessage: '{model}’s own reserve' },
  sourceModelUnnamed: { id: 'mlxDistributed.split.sourceModelUnnamed', defaultMessage: 'the model’s own reserve' },
  sourceUser: { id: 'mlxDistributed.split.sourceUser', defaultMessage: 'set by you' },
  margin: {
    id: 'mlxDistributed.split.margin',
    defaultMessage:
      'The safety margin is the reserve: Vesk sizes the context to fill each Mac’s budget, so spare reads about 0 GB by design.',
  },
  range: { id: 'mlxDistributed.split.range', defaultMessage: 'L{first}–{last} · {count} layers' },
  noRange: { id: 'mlxDistributed.split.noRange', defaultMessage: 'no layers planned' },
  rank: { id: 'mlxDistributed.split.rank', defaultMessage: 'rank {rank}' },
  weights: { id: 'mlxDistributed.split.weights', defaultMessage: 'weights' },
  budget: { id: 'mlxDistributed.split.budget', defaultMessage: 'budget' },
  spare: { id: 'mlxDistributed.split.spare', defaultMessage: 'spare' },
  gb: { id: 'mlxDistributed.split.gb', defaultMessage: '{value} GB' },
  fitsAtLabel: { id: 'mlxDistributed.split.fitsAtLabel', defaultMessage: 'Fits at {pct}%' },
  fitsAtText: {
    id: 'mlxDistributed.split.fitsAtText',
    defaultMessage:
      'No split fits at a reserve of {current}% of RAM; one fits at {pct}%. Planning there keeps less memory free on each Mac, still above the memory watchdog’s warning line.',
  },
  planAt: { id: 'mlxDistributed.split.planAt', defaultMessage: 'Plan at {pct}%' },
  noFitLabel: { id: 'mlxDistributed.split.noFitLabel', defaultMessage: 'No reserve fits' },
  noFitText: {
    id: 'mlxDistributed.split.noFitText',
    defaultMessage: 'No reserve you can set makes a split fit: free memory on a Mac, or split a smaller model.',
  },
})

export const ownerMessages = defineMessages({
  label: { id: 'mlxDistributed.otherMarlo.label', defaultMessage: 'Started by another Vesk' },
  run: { id: 'mlxDistributed.otherMarlo.run', defaultMessage: '{model} on {nodes} · {backend} · {state}' },
  answering: { id: 'mlxDistributed.otherMarlo.answering', defaultMessage: 'answering' },
  notAnswering: { id: 'mlxDistributed.otherMarlo.notAnswering', defaultMessage: 'not answering' },
  readOnly: {
    id: 'mlxDistributed.otherMarlo.readOnly',
    defaultMessage:
      'Read-only here: Vesk pid {pid} runs it — a qva serve in a terminal, or another Vesk app. Start and Stop it there.',
  },
})

export const liveMessages = defineMessages({
  admissionOpen: { id: 'mlxDistributed.admissionOpen', defaultMessage: 'Admitting requests' },
  admissionClosed: { id: 'mlxDistributed.admissionClosed', defaultMessage: 'Admission closed' },
  admissionClosedWhy: {
    id: 'mlxDistributed.admissionClosedWhy',
    defaultMessage: "A node's memory is low: new requests wait until it recovers.",
  },
  inflight: { id: 'mlxDistributed.inflight', defaultMessage: 'In flight' },
  slotsInUse: { id: 'mlxDistributed.slotsInUse', defaultMessage: 'Slots {used} / {slots}' },
  sequencesInFlight: {
    id: 'mlxDistributed.sequencesInFlight',
    defaultMessage: '{count, plural, one {# sequence} other {# sequences}} in the batch',
  },
  waiting: { id: 'mlxDistributed.waiting', defaultMessage: 'Waiting {count}' },
  serverStatusError: { id: 'mlxDistributed.serverStatusError', defaultMessage: 'Server status unreadable: {error}' },
  notMeasured: { id: 'mlxDistributed.notMeasured', defaultMessage: 'not measured' },
  liveness: { id: 'mlxDistributed.liveness', defaultMessage: 'Liveness' },
  livenessLine: {
    id: 'mlxDistributed.livenessLine',
    defaultMessage:
      '{samples, plural, one {# sample} other {# samples}} · median {median} · hang bound {bound} · silent {silent}',
  },
  livenessNoBound: {
    id: 'mlxDistributed.livenessNoBound',
    defaultMessage: '{samples, plural, one {# sample} other {# samples}} · silent {silent} · no hang bound yet',
  },
  livenessNone: { id: 'mlxDistributed.livenessNone', defaultMessage: 'No progress measured yet' },
  livenessBar: { id: 'mlxDistributed.livenessBar', defaultMessage: 'Silence against the hang bound' },
  roleCoordinator: { id: 'mlxDistributed.role.coordinator', defaultMessage: 'coordinator' },
  roleWorker: { id: 'mlxDistributed.role.worker', defaultMessage: 'worker' },
  pid: { id: 'mlxDistributed.pid', defaultMessage: 'pid {pid}' },
  peakOf: { id: 'mlxDistributed.peakOf', defaultMessage: 'GB peak of {budget} GB split budget' },
  peakNoBudget: { id: 'mlxDistributed.peakNoBudget', defaultMessage: 'GB peak · no budget reported' },
  noPeak: { id: 'mlxDistributed.noPeak', defaultMessage: 'No peak reported yet' },
  loadBytes: { id: 'mlxDistributed.load.bytes', defaultMessage: 'Loaded {done} of {total} GB' },
  loadBar: { id: 'mlxDistributed.load.bar', defaultMessage: 'Weights loaded' },
  nodeMakingRoom: { id: 'mlxDistributed.node.makingRoom', defaultMessage: 'Making room' },
  nodeWarming: { id: 'mlxDistributed.node.warming', defaultMessage: 'Warming up' },
  peakBar: { id: 'mlxDistributed.peakBar', defaultMessage: 'Peak memory against the budget' },
  active: { id: 'mlxDistributed.active', defaultMessage: 'active {gb} GB' },
  planned: { id: 'mlxDistributed.planned', defaultMessage: 'planned {gb} GB with overhead' },
  limits: { id: 'mlxDistributed.limits', defaultMessage: 'Caps: memory {memory} · wired {wired} · cache {cache} GB' },
  limitsNone: { id: 'mlxDistributed.limitsNone', defaultMessage: 'Caps not reported yet' },
  kv: { id: 'mlxDistributed.kv', defaultMessage: 'KV {reserved} of {budget} GB' },
  kvBar: { id: 'mlxDistributed.kvBar', defaultMessage: 'KV reserved against the budget' },
  memoryUnread: { id: 'mlxDistributed.memoryUnread', defaultMessage: 'Memory unread: {error}' },
  provisionTitle: { id: 'mlxDistributed.provisionTitle', defaultMessage: 'Python on every node' },
  provisionElapsed: { id: 'mlxDistributed.provision.elapsed', defaultMessage: '{seconds} s' },
  runnerUpdateTitle: { id: 'mlxDistributed.runnerUpdate.title', defaultMessage: 'Updating the split’s runner' },
  eventsTitle: { id: 'mlxDistributed.eventsTitle', defaultMessage: 'Supervisor events' },
  eventsNone: { id: 'mlxDistributed.eventsNone', defaultMessage: 'No events yet.' },
})

export const preflightMessages = defineMessages({
  passed: { id: 'mlxDistributed.passed', defaultMessage: 'Passed' },
  failed: { id: 'mlxDistributed.failed', defaultMessage: 'Failed' },
  ranAt: { id: 'mlxDistributed.ranAt', defaultMessage: 'ran {time}' },
  contextLine: {
    id: 'mlxDistributed.contextLine',
    defaultMessage: 'context {limit} ({source}) · largest that fits {max}',
  },
  failing: { id: 'mlxDistributed.failing', defaultMessage: 'Failing checks' },
  clusterChecks: { id: 'mlxDistributed.clusterChecks', defaultMessage: 'Cluster checks' },
  repairs: { id: 'mlxDistributed.repairs', defaultMessage: 'Link repairs' },
  checksPassed: {
    id: 'mlxDistributed.checksPassed',
    defaultMessage: '{count, plural, one {# check passed} other {# checks passed}}',
  },
  checkDetails: { id: 'mlxDistributed.check.details', defaultMessage: 'Details' },
  checkUseMarloRunner: { id: 'mlxDistributed.check.useMarloRunner', defaultMessage: 'Use Vesk’s runner' },
  noPlan: { id: 'mlxDistributed.noPlan', defaultMessage: 'No plan for this rank' },
  fits: { id: 'mlxDistributed.fits', defaultMessage: 'fits' },
  noFit: { id: 'mlxDistributed.noFit', defaultMessage: 'does not fit' },
  planLine: { id: 'mlxDistributed.planLine', defaultMessage: 'GB planned with overhead, of {budget} GB split budget' },
  planBreakdown: {
    id: 'mlxDistributed.planBreakdown',
    defaultMessage: 'weights {weights} · state {state} · workspace {workspace} · prompt cache {cache} GB',
  },
  planBar: { id: 'mlxDistributed.planBar', defaultMessage: 'Planned memory against the budget' },
})

export const configMessages = defineMessages({
  locked: {
    id: 'mlxDistributed.locked',
    defaultMessage:
      'The configuration is locked while the split owns this Mac. Stop it to change its Macs or the model.',
  },
  backendJaccl: { id: 'mlxDistributed.backend.jaccl', defaultMessage: 'JACCL · RDMA over Thunderbolt 5' },
  backendRing: { id: 'mlxDistributed.backend.ring', defaultMessage: 'ring · TCP over the Thunderbolt link' },
  backendPick: { id: 'mlxDistributed.backendPick', defaultMessage: 'Pick a backend' },
  modelPick: { id: 'mlxDistributed.modelPick', defaultMessage: 'Pick a model' },
  modelNotLocal: { id: 'mlxDistributed.modelNotLocal', defaultMessage: 'not in this Mac’s models folder' },
  contextDerived: { id: 'mlxDistributed.contextDerived', defaultMessage: 'derived from memory' },
  slotsDefault: { id: 'mlxDistributed.slotsDefault', defaultMessage: 'runner default' },
  slotsHint: {
    id: 'mlxDistributed.slotsHint',
    defaultMessage:
      'Full-context sequences each rank is planned for; a request that would overrun waits. The tensor runner has none.',
  },
  planReserveDefault: { id: 'mlxDistributed.planReserveDefault', defaultMessage: 'model default' },
  planReserveHint: {
    id: 'mlxDistributed.planReserveHint',
    defaultMessage:
      'Layer-split models (mimo_v2): the share of each Mac’s RAM the plan keeps free. Empty uses the model’s own reserve, else Vesk’s default; Vesk refuses a value below the memory watchdog’s warning reserve.',
  },
  thisMac: { id: 'mlxDistributed.thisMac', defaultMessage: 'this Mac' },
  unnamedNode: { id: 'mlxDistributed.unnamedNode', defaultMessage: 'rank {rank}' },
  addNode: { id: 'mlxDistributed.addNode', defaultMessage: 'Add node' },
  editNode: { id: 'mlxDistributed.editNode', defaultMessage: 'Edit {name}' },
  removeNode: { id: 'mlxDistributed.removeNode', defaultMessage: 'Remove {name}' },
  missingNode: { id: 'mlxDistributed.missingNode', defaultMessage: '{node}: {field}' },
  nodeDialogAdd: { id: 'mlxDistributed.nodeDialog.add', defaultMessage: 'Add node' },
  nodeDialogEdit: { id: 'mlxDistributed.nodeDialog.edit', defaultMessage: 'Edit node' },
  nodeDialogBody: {
    id: 'mlxDistributed.nodeDialog.body',
    defaultMessage: 'Rank {rank}. Rank 0 is this Mac; every other node is reached over its ssh alias.',
  },
  apply: { id: 'mlxDistributed.apply', defaultMessage: 'Apply' },
  cancel: { id: 'mlxDistributed.cancel', defaultMessage: 'Cancel' },
  savedForOther: {
    id: 'mlxDistributed.savedForOther',
    defaultMessage: 'Saved setup for {model} — Run re-plans for the picked model',
  },
  summaryNode: { id: 'mlxDistributed.summaryNode', defaultMessage: 'rank {rank} · {name} · {where}' },
})
