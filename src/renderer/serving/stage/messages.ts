import { defineMessages } from '../../../i18n/define-messages.ts'

export const stageMessages = defineMessages({
  generating: { id: 'engineGlance.stage.generating', defaultMessage: 'Writing' },
  prefill: { id: 'engineGlance.stage.prefill', defaultMessage: 'Reading prompt' },
  queued: { id: 'engineGlance.stage.queued', defaultMessage: 'Queued' },
  leaving: { id: 'leavingRows.stage', defaultMessage: 'Stopped · leaving' },
  idle: { id: 'engineGlance.stage.idle', defaultMessage: 'Idle' },
  not_loaded: { id: 'engineGlance.stage.notLoaded', defaultMessage: 'No model loaded' },
  running: { id: 'engineGlance.stage.running', defaultMessage: 'Running' },
  loading: { id: 'engineGlance.stage.loading', defaultMessage: 'Loading' },
  swapping: { id: 'engineGlance.stage.swapping', defaultMessage: 'Swapping' },
  failed: { id: 'engineGlance.stage.failed', defaultMessage: 'Failed' },
  reconnecting: { id: 'engineGlance.stage.reconnecting', defaultMessage: 'Reconnecting' },
  away: { id: 'engineGlance.stage.away', defaultMessage: 'Mac away' },
  serving: { id: 'engineGlance.stage.serving', defaultMessage: 'Serving' },
  hosting: { id: 'engineGlance.stage.hosting', defaultMessage: 'Serving a rank' },
  held: { id: 'engineGlance.stage.held', defaultMessage: 'Held · memory low' },
  stale: { id: 'engineGlance.stage.stale', defaultMessage: 'Not refreshed' },
  off: { id: 'engineGlance.stage.off', defaultMessage: 'Off' },
})

export const stageDetailMessages = defineMessages({
  heldFloor: {
    id: 'engineGlance.stage.heldFloor',
    defaultMessage: 'Held · {node} {available} GB available (needs {needed})',
  },
  heldPressure: {
    id: 'engineGlance.stage.heldPressure',
    defaultMessage: 'Held · {node} memory pressure {pressure} ({available} GB available)',
  },
  swappingTo: { id: 'nodes.swappingTo', defaultMessage: 'Swapping to {node}' },
})

export const figureMessages = defineMessages({
  writeRate: { id: 'engineGlance.writeRate', defaultMessage: 'tok/s writing' },
  writeMedian: {
    id: 'engineGlance.writeMedian',
    defaultMessage: 'tok/s writing, {count, plural, one {# run} other {median of # runs}}',
  },
  promptSize: { id: 'engineGlance.promptSize', defaultMessage: 'prompt tokens, reading for {elapsed}' },
  queuedCount: {
    id: 'engineGlance.queuedCount',
    defaultMessage: '{count, plural, one {request waiting} other {requests waiting}}',
  },
  readRate: { id: 'engineGlance.readRate', defaultMessage: 'tok/s reading this prompt' },
  readMedian: {
    id: 'engineGlance.readMedian',
    defaultMessage: 'tok/s reading, {count, plural, one {# prompt} other {median of # prompts}}',
  },
  pillRate: { id: 'engineGlance.pillRate', defaultMessage: '{rate} tok/s' },
  pillPrompt: { id: 'engineGlance.pillPrompt', defaultMessage: '{tokens} · {elapsed}' },
  pillQueued: { id: 'engineGlance.pillQueued', defaultMessage: '{count} waiting' },
})

export const leavingMessages = defineMessages({
  figure: {
    id: 'leavingRows.figure',
    defaultMessage:
      '{rows, plural, one {stopped request} other {stopped requests}} still leaving the engine{since, select, none {} other { · stopped {since} ago}}',
  },
  stoppedAgo: { id: 'leavingRows.stoppedAgo', defaultMessage: 'stopped {since} ago' },
  reasonCancelled: { id: 'leavingRows.reasonCancelled', defaultMessage: 'Cancelled by its caller' },
  reasonToolRepeat: {
    id: 'leavingRows.reasonToolRepeat',
    defaultMessage: 'Stopped by the engine: it repeated the same tool call',
  },
  reasonTextCycle: {
    id: 'leavingRows.reasonTextCycle',
    defaultMessage: 'Stopped by the engine: its answer went in circles',
  },
  reasonOther: { id: 'leavingRows.reasonOther', defaultMessage: 'Stopped: {reason}' },
})

export const modeMessages = defineMessages({
  single: { id: 'mlxMode.single', defaultMessage: 'Single · this Mac' },
  remote: { id: 'mlxMode.remote', defaultMessage: 'Serving from {peer}' },
  distributed: {
    id: 'mlxMode.distributed',
    defaultMessage: 'Split across {count, plural, one {# Mac} other {# Macs}} · {backend}',
  },
  distributedNoBackend: {
    id: 'mlxMode.distributedNoBackend',
    defaultMessage: 'Split across {count, plural, one {# Mac} other {# Macs}}',
  },
  hosting: { id: 'mlxMode.hosting', defaultMessage: "Rank {rank} of {requester}'s split · {model} · {backend}" },
  hostingNoBackend: { id: 'mlxMode.hostingNoBackend', defaultMessage: "Rank {rank} of {requester}'s split · {model}" },
  hostingLayers: {
    id: 'mlxMode.hostingLayers',
    defaultMessage: 'Serving layers {first}–{last} for {requester} · {model}',
  },
  hostingLayersAnother: {
    id: 'mlxMode.hostingLayersAnother',
    defaultMessage: 'Serving layers {first}–{last} for another Mac · {model}',
  },
  hostingAnother: { id: 'mlxMode.hostingAnother', defaultMessage: "Rank {rank} of another Mac's split · {model}" },
  overThunderbolt: { id: 'mlxMode.overThunderbolt', defaultMessage: 'over Thunderbolt' },
  overNetwork: { id: 'mlxMode.overNetwork', defaultMessage: 'over the network' },
})

export const stateMessages = defineMessages({
  stopped: { id: 'mlxMode.state.stopped', defaultMessage: 'Stopped' },
  preflight: { id: 'mlxMode.state.preflight', defaultMessage: 'Preflight' },
  starting: { id: 'mlxMode.state.starting', defaultMessage: 'Starting' },
  loading: { id: 'mlxMode.state.loading', defaultMessage: 'Loading' },
  ready: { id: 'mlxMode.state.ready', defaultMessage: 'Ready' },
  serving: { id: 'mlxMode.state.serving', defaultMessage: 'Serving' },
  failed: { id: 'mlxMode.state.failed', defaultMessage: 'Failed' },
  stopping: { id: 'mlxMode.state.stopping', defaultMessage: 'Stopping' },
})

export const loadPhaseMessages = defineMessages({
  waitingForLoad: { id: 'nodes.phaseWaitingForLoad', defaultMessage: 'Waiting for another load to finish' },
  makingRoom: { id: 'mlxStateTile.makingRoom', defaultMessage: 'Making room' },
  starting: { id: 'mlxStateTile.startingEngine', defaultMessage: 'Starting the engine' },
  loading: { id: 'mlxStateTile.loadingWeights', defaultMessage: 'Loading weights' },
  warming: { id: 'mlxStateTile.warming', defaultMessage: 'Warming up' },
})

export const unnamedPhaseMessages = defineMessages({
  phaseUnnamed: { id: 'nodes.phaseUnnamed', defaultMessage: 'Loading' },
})

export const promptReadMessages = defineMessages({
  split: {
    id: 'promptRead.split',
    defaultMessage: '{total} tokens · <c>{cached} from cache</c> · <n>{fresh} new</n> — reading the new part',
  },
  splitShort: {
    id: 'promptRead.splitShort',
    defaultMessage: '<c>{cached} from cache</c> · <n>{fresh} new</n> — reading the new part',
  },
  cold: { id: 'promptRead.cold', defaultMessage: '{total} tokens · nothing cached — reading all of it' },
  coldShort: { id: 'promptRead.coldShort', defaultMessage: 'nothing cached — reading all of it' },
  freshOf: { id: 'promptRead.freshOf', defaultMessage: '{done} of {fresh} new read' },
  soFar: { id: 'promptRead.soFar', defaultMessage: '{elapsed} so far' },
  why: {
    id: 'promptRead.why',
    defaultMessage: 'Vesk keeps the start of this conversation in the engine’s memory; only the new part is read again',
  },
  barText: { id: 'promptRead.barText', defaultMessage: '{cached} from cache, {done} of {fresh} new read' },
  lostToOtherChat: {
    id: 'promptRead.lostToOtherChat',
    defaultMessage: 'another chat pushed {evicted} of this conversation out of the engine’s memory',
  },
  lostToOtherChatShort: {
    id: 'promptRead.lostToOtherChatShort',
    defaultMessage: 'another chat pushed {evicted} of it out of memory',
  },
  lostToRoom: {
    id: 'promptRead.lostToRoom',
    defaultMessage: '{evicted} of it was cached, then pushed out of the engine’s memory',
  },
  lostToRoomShort: { id: 'promptRead.lostToRoomShort', defaultMessage: '{evicted} of it was pushed out of memory' },
})
