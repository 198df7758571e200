import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const stateWords = defineMessages({
  running: { id: 'mlxStateTile.state.running', defaultMessage: 'Running' },
  mounting: { id: 'mlxStateTile.state.mounting', defaultMessage: 'Mounting' },
  failed: { id: 'mlxStateTile.state.failed', defaultMessage: 'Failed' },
  stopped: { id: 'mlxStateTile.state.stopped', defaultMessage: 'Stopped' },
  stoppedOutside: { id: 'mlxStateTile.state.stoppedOutside', defaultMessage: 'Stopped outside Vesk' },
  unreachable: { id: 'mlxStateTile.state.unreachable', defaultMessage: 'Unreachable' },
  checking: { id: 'mlxStateTile.state.checking', defaultMessage: 'Checking' },
  reconnecting: { id: 'mlxStateTile.state.reconnecting', defaultMessage: 'Reconnecting' },
})

export const activityWords = defineMessages({
  generating: { id: 'mlxStateTile.activity.generating', defaultMessage: 'Writing' },
  prefill: { id: 'mlxStateTile.activity.prefill', defaultMessage: 'Reading prompt' },
  queued: { id: 'mlxStateTile.activity.queued', defaultMessage: 'Queued' },
  idle: { id: 'mlxStateTile.activity.idle', defaultMessage: 'Idle' },
  not_loaded: { id: 'mlxStateTile.activity.notLoaded', defaultMessage: 'Model not loaded' },
})

export const tileMessages = defineMessages<{
  groupLabel: { state: string }
  remoteReconnecting: { peer: string }
  remoteLoading: { peer: string }
  remoteFailed: { peer: string }
  preparingEngine: NoValues
  weightsGb: NoValues
  ofGb: { gb: string }
  claimed: NoValues
  claimedBar: NoValues
  pickModel: NoValues
  gbToMount: NoValues
  needsMore: { gb: string }
  fitsTight: { spare: string; reserve: string }
  fits: { spare: string }
  available: { gb: string }
  costBar: NoValues
  failedFallback: NoValues
  statusUnread: NoValues
  distInflight: { count: number }
  distInflightUnknown: NoValues
  distSlots: { used: number; slots: number }
  distWaiting: { count: number }
  distPeak: { peak: string; budget: string }
  distPeakTitle: { node: string; budget: string }
  distPeakNoBudget: { peak: string }
  distNoPeak: NoValues
  distPeakBar: NoValues
  distHeld: NoValues
  distStarting: NoValues
  hostingRank: { rank: number; size: number }
  hostingFor: { requester: string }
  hostingPid: { pid: number }
  hostingLoading: { rank: number; requester: string }
  hostingSingleRefused: NoValues
  loadBytes: { done: string; total: string }
  loadBar: { node: string }
  thisMacNode: NoValues
}>({
  groupLabel: { id: 'mlxStateTile.groupLabel', defaultMessage: 'Engine {state}' },
  remoteReconnecting: {
    id: 'mlxStateTile.remoteReconnecting',
    defaultMessage: 'Lost contact with {peer} — reconnecting…',
  },
  remoteLoading: { id: 'mlxStateTile.remote.loading', defaultMessage: 'Loading the model on {peer}' },
  remoteFailed: {
    id: 'mlxStateTile.remote.failed',
    defaultMessage: 'The engine on {peer} is not serving, and Vesk named no reason.',
  },
  preparingEngine: {
    id: 'mlxStateTile.preparingEngine',
    defaultMessage: 'Building the engine for this Vesk version (once after an update; can take a few minutes)',
  },
  weightsGb: { id: 'mlxStateTile.weightsGb', defaultMessage: 'GB of weights' },
  ofGb: { id: 'mlxStateTile.ofGb', defaultMessage: 'of {gb} GB' },
  claimed: { id: 'mlxStateTile.claimed', defaultMessage: 'Memory claimed since the mount began' },
  claimedBar: { id: 'mlxStateTile.claimedBar', defaultMessage: 'Memory claimed toward the model size' },
  pickModel: { id: 'mlxStateTile.pickModel', defaultMessage: 'Pick a model to see what mounting it costs.' },
  gbToMount: { id: 'mlxStateTile.gbToMount', defaultMessage: 'GB to mount' },
  needsMore: { id: 'mlxStateTile.needsMore', defaultMessage: 'Needs {gb} GB more free memory' },
  fitsTight: { id: 'mlxStateTile.fitsTight', defaultMessage: 'Fits, {spare} GB spare above the {reserve} GB reserve' },
  fits: { id: 'mlxStateTile.fits', defaultMessage: 'Fits, {spare} GB to spare' },
  available: { id: 'mlxStateTile.available', defaultMessage: '{gb} GB available' },
  costBar: { id: 'mlxStateTile.costBar', defaultMessage: 'Model size against free memory' },
  failedFallback: {
    id: 'mlxStateTile.failedFallback',
    defaultMessage: 'The mount failed — the error is in the banner above.',
  },
  statusUnread: { id: 'mlxStateTile.statusUnread', defaultMessage: 'The engine status could not be read.' },
  distInflight: {
    id: 'mlxStateTile.dist.inflight',
    defaultMessage: '{count, plural, one {request in flight} other {requests in flight}}',
  },
  distInflightUnknown: { id: 'mlxStateTile.dist.inflightUnknown', defaultMessage: 'in flight: not measured' },
  distSlots: { id: 'mlxStateTile.dist.slots', defaultMessage: 'slots {used} of {slots}' },
  distWaiting: { id: 'mlxStateTile.dist.waiting', defaultMessage: '{count} waiting' },
  distPeak: { id: 'mlxStateTile.dist.peak', defaultMessage: 'peak {peak} of {budget} GB split budget' },
  distPeakTitle: {
    id: 'mlxStateTile.dist.peakTitle',
    defaultMessage:
      'The most memory the split has used on {node}, against the {budget} GB it may use there: what was free when it started, less the reserve, within the GPU limit.',
  },
  distPeakNoBudget: { id: 'mlxStateTile.dist.peakNoBudget', defaultMessage: 'peak {peak} GB' },
  distNoPeak: { id: 'mlxStateTile.dist.noPeak', defaultMessage: 'no peak yet' },
  distPeakBar: { id: 'mlxStateTile.dist.peakBar', defaultMessage: 'Peak memory against the budget' },
  distHeld: { id: 'mlxStateTile.dist.held', defaultMessage: 'Admission closed: a node is low on memory' },
  distStarting: { id: 'mlxStateTile.dist.starting', defaultMessage: 'Each Mac, as it loads its part' },
  hostingRank: { id: 'mlxStateTile.hosting.rank', defaultMessage: 'Rank {rank} of {size}' },
  hostingFor: { id: 'mlxStateTile.hosting.for', defaultMessage: "for {requester}'s split over Quorvane Link" },
  hostingPid: { id: 'mlxStateTile.hosting.pid', defaultMessage: 'rank pid {pid}' },
  hostingLoading: { id: 'mlxStateTile.hosting.loading', defaultMessage: 'Loading rank {rank} for {requester}' },
  hostingSingleRefused: {
    id: 'mlxStateTile.hosting.singleRefused',
    defaultMessage: 'The single engine here is refused while this Mac serves the rank.',
  },
  loadBytes: { id: 'mlxStateTile.load.bytes', defaultMessage: '{done} of {total} GB' },
  loadBar: { id: 'mlxStateTile.load.bar', defaultMessage: 'Weights loaded on {node}' },
  thisMacNode: { id: 'mlxStateTile.thisMacNode', defaultMessage: 'this Mac' },
})

export const liveMessages = defineMessages<{
  readingLive: NoValues
  liveUnavailable: NoValues
  liveUnavailableOverLink: NoValues
  writeRate: NoValues
  writeRateMedian: { count: number }
  writeRange: NoValues
  noRunsOnThisWay: NoValues
  runsPending: NoValues
  runsUnread: { detail: string }
  readRate: NoValues
  readRateMedian: { count: number }
  readRange: NoValues
  promptSize: { elapsed: string }
  waiting: { count: number }
  sparkAria: { count: number }
  requestsAria: NoValues
  rowQueued: NoValues
  rowReading: NoValues
  rowTokens: { count: string }
  rowCached: { count: string }
  rowWriting: NoValues
  rowWritten: { written: string }
  rowRate: { rate: string }
  serving: NoValues
  clientChat: { name: string }
  clientOpenSession: { name: string }
  clientExternal: { model: string }
  clientSession: { type: string; name: string }
  clientTimes: { count: number }
  unattributed: { count: number }
  swarmLive: { runs: string }
  servingUnknown: { detail: string }
  factServed: { count: number }
  factPromptRead: NoValues
  factWritten: NoValues
  factCacheSaved: NoValues
  factCacheHits: NoValues
  factGpu: NoValues
  factUptime: NoValues
}>({
  readingLive: { id: 'mlxStateTile.readingLive', defaultMessage: 'Reading live stats…' },
  liveUnavailable: { id: 'mlxStateTile.liveUnavailable', defaultMessage: 'Live stats unavailable' },
  liveUnavailableOverLink: {
    id: 'mlxStateTile.liveUnavailableOverLink',
    defaultMessage: 'Rates unavailable over Quorvane Link',
  },
  writeRate: { id: 'mlxStateTile.writeRate', defaultMessage: 'tok/s writing' },
  writeRateMedian: {
    id: 'mlxStateTile.writeRateMedian',
    defaultMessage: 'tok/s writing, {count, plural, one {# run} other {median of # runs}}',
  },
  writeRange: { id: 'mlxStateTile.writeRange', defaultMessage: 'tok/s writing, middle half of runs' },
  noRunsOnThisWay: {
    id: 'mlxStateTile.noRunsOnThisWay',
    defaultMessage: 'No measured runs on this way yet — Measure speed in Run it records one',
  },
  runsPending: { id: 'mlxStateTile.runsPending', defaultMessage: "Reading Vesk's measured runs…" },
  runsUnread: { id: 'mlxStateTile.runsUnread', defaultMessage: "Vesk's measured runs could not be read: {detail}" },
  readRate: { id: 'mlxStateTile.readRate', defaultMessage: 'tok/s reading this prompt' },
  readRateMedian: {
    id: 'mlxStateTile.readRateMedian',
    defaultMessage: 'tok/s reading, {count, plural, one {# prompt} other {median of # prompts}}',
  },
  readRange: { id: 'mlxStateTile.readRange', defaultMessage: 'tok/s reading, middle half of prompts' },
  promptSize: { id: 'mlxStateTile.promptSize', defaultMessage: 'prompt tokens, reading for {elapsed}' },
  waiting: {
    id: 'mlxStateTile.waiting',
    defaultMessage: '{count, plural, one {request waiting} other {requests waiting}}',
  },
  sparkAria: { id: 'mlxStateTile.sparkAria', defaultMessage: 'Writing rate over the last {count} reads' },
  requestsAria: { id: 'mlxStateTile.requestsAria', defaultMessage: 'Requests in flight' },
  rowQueued: { id: 'mlxStateTile.row.queued', defaultMessage: 'Queued' },
  rowReading: { id: 'mlxStateTile.row.reading', defaultMessage: 'Reading prompt' },
  rowTokens: { id: 'mlxStateTile.row.tokens', defaultMessage: '{count} tokens' },
  rowCached: { id: 'mlxStateTile.row.cached', defaultMessage: '{count} from cache' },
  rowWriting: { id: 'mlxStateTile.row.writing', defaultMessage: 'Writing' },
  rowWritten: { id: 'mlxStateTile.row.written', defaultMessage: '{written} tokens' },
  rowRate: { id: 'mlxStateTile.row.rate', defaultMessage: '{rate} tok/s' },
  serving: { id: 'mlxStateTile.serving', defaultMessage: 'Serving' },
  clientChat: { id: 'mlxStateTile.client.chat', defaultMessage: 'Chat · {name}' },
  clientOpenSession: { id: 'mlxStateTile.client.openSession', defaultMessage: 'Open this session — {name}' },
  clientExternal: { id: 'mlxStateTile.client.external', defaultMessage: 'External client via /v1 · {model}' },
  clientSession: { id: 'mlxStateTile.client.session', defaultMessage: 'Vesk session ({type}) · {name}' },
  clientTimes: { id: 'mlxStateTile.client.times', defaultMessage: '{count} requests' },
  unattributed: {
    id: 'mlxStateTile.unattributed',
    defaultMessage: '{count, plural, one {# request} other {# requests}} from another app',
  },
  swarmLive: { id: 'mlxStateTile.swarmLive', defaultMessage: 'Swarm run live: {runs}' },
  servingUnknown: { id: 'mlxStateTile.servingUnknown', defaultMessage: 'Who is using it could not be read: {detail}' },
  factServed: {
    id: 'mlxStateTile.fact.served',
    defaultMessage: '{count, plural, one {request served} other {requests served}}',
  },
  factPromptRead: { id: 'mlxStateTile.fact.promptRead', defaultMessage: 'prompt tokens read' },
  factWritten: { id: 'mlxStateTile.fact.written', defaultMessage: 'tokens written' },
  factCacheSaved: { id: 'mlxStateTile.fact.cacheSaved', defaultMessage: 'prompt tokens from cache' },
  factCacheHits: { id: 'mlxStateTile.fact.cacheHits', defaultMessage: 'of cache lookups hit' },
  factGpu: { id: 'mlxStateTile.fact.gpu', defaultMessage: 'GPU memory in use' },
  factUptime: { id: 'mlxStateTile.fact.uptime', defaultMessage: 'engine uptime' },
})
