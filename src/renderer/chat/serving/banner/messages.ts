import { defineMessages } from '../../../../i18n/define-messages.ts'

export const readinessMessages = defineMessages({
  mlxEngine: { id: 'composerReadiness.mlxEngine', defaultMessage: 'Quorvane MLX' },
  openEngine: { id: 'composerReadiness.openEngine', defaultMessage: 'Open Engine' },
  openProviders: { id: 'noNodeNotice.openProviders', defaultMessage: 'Open Providers' },
  openBusyChat: { id: 'composerReadiness.openBusyChat', defaultMessage: 'Open that chat' },
  theEngine: { id: 'composerReadiness.theEngine', defaultMessage: 'The engine' },
  busy: {
    id: 'composerReadiness.busy',
    defaultMessage:
      '{where} is working on {count, plural, one {another request} other {# other requests}} — your message waits its turn',
  },
  busyReadingCached: {
    id: 'composerReadiness.busyReadingCached',
    defaultMessage:
      '{where} is reading another request’s {tokens}-token prompt — {cached} of it from cache, {fresh} new — your message waits its turn',
  },
  busyReadingCold: {
    id: 'composerReadiness.busyReadingCold',
    defaultMessage:
      '{where} is reading another request’s {tokens}-token prompt, nothing cached — your message waits its turn',
  },
  busyReading: {
    id: 'composerReadiness.busyReading',
    defaultMessage: '{where} is reading another request’s {tokens}-token prompt — your message waits its turn',
  },
  details: { id: 'composerReadiness.details', defaultMessage: 'Details' },
  noNodes: {
    id: 'composerReadiness.noNodes',
    defaultMessage: 'No swarm node is enabled — nothing can answer a message',
  },
  splitStartFailed: { id: 'composerReadiness.splitStartFailed', defaultMessage: 'The split did not start: {error}' },
  failed: { id: 'composerReadiness.failed', defaultMessage: 'The last mount failed: {error}' },
  splitStart: { id: 'composerReadiness.splitStart', defaultMessage: 'Start the split again' },
  splitStarting: { id: 'composerReadiness.splitStarting', defaultMessage: 'Starting the split…' },
  splitOneMac: { id: 'composerReadiness.splitOneMac', defaultMessage: 'Run on one Mac instead' },
  splitOneMacLoading: { id: 'composerReadiness.splitOneMacLoading', defaultMessage: 'Loading on this Mac…' },
  splitOneMacHint: {
    id: 'composerReadiness.splitOneMacHint',
    defaultMessage: 'Loads {model} on this Mac alone — the split stays stopped',
  },
  switchFailed: { id: 'composerReadiness.switchFailed', defaultMessage: 'Could not move chat to this Mac: {error}' },
  stopWaitingFailed: {
    id: 'composerReadiness.stopWaitingFailed',
    defaultMessage: 'Could not stop waiting for {peer}: {error}',
  },
  goneDetail: {
    id: 'composerReadiness.goneDetail',
    defaultMessage:
      '{because, select, quit {{peer} quit Vesk{turn, select, yes {, so this answer stops} other {}} — open Vesk there, or run chat on this Mac} other {Open Vesk there if the app is closed, or run chat on this Mac}}. Vesk reconnects on her own once {peer} is back',
  },
  stopWaiting: { id: 'composerReadiness.stopWaiting', defaultMessage: 'Stop waiting for it' },
  stopWaitingHint: { id: 'composerReadiness.stopWaitingHint', defaultMessage: 'Stops sending chat to {peer}' },
  leaving: {
    id: 'composerReadiness.leaving',
    defaultMessage:
      '{cause, select, restart {{peer} is restarting Vesk} other {{peer} quit Vesk}}{turn, select, yes { — this answer stops} other {}}',
  },
  reconnecting: { id: 'composerReadiness.reconnecting', defaultMessage: 'Lost contact with {peer} — reconnecting…' },
  leavingPlain: { id: 'composerReadiness.leavingPlain', defaultMessage: 'Vesk reconnects once {peer} is back' },
  reconnectingPlain: {
    id: 'composerReadiness.reconnectingPlain',
    defaultMessage: 'Vesk keeps trying; once {peer} answers, she checks whether {peer} still has your answer',
  },
  remoteFailed: {
    id: 'composerReadiness.remoteFailed',
    defaultMessage: 'The engine on {peer} failed — nothing there can answer a message',
  },
  remoteLoading: {
    id: 'composerReadiness.remoteLoading',
    defaultMessage: 'Loading {model} on {peer} — a message waits until it is ready',
  },
  remoteLoadingUnnamed: {
    id: 'composerReadiness.remoteLoadingUnnamed',
    defaultMessage: 'Loading the model on {peer} — a message waits until it is ready',
  },
  distributed: { id: 'composerReadiness.distributed', defaultMessage: '{mode} · {state} — {nodes}' },
  distributedMismatchNode: {
    id: 'composerReadiness.distributedMismatchNode',
    defaultMessage: 'The split serves {served}; {node} wants {wanted}.',
  },
  unmounted: { id: 'composerReadiness.unmounted', defaultMessage: 'No model is mounted — {nodes}' },
  mismatchNode: {
    id: 'composerReadiness.mismatchNode',
    defaultMessage: 'The saved MLX model serves {served}; {node} wants {wanted}.',
  },
  noTarget: { id: 'composerReadiness.noTarget', defaultMessage: 'No saved MLX model — pick one in Providers.' },
  mounting: { id: 'composerReadiness.mounting', defaultMessage: 'Mounting {model}' },
  mount: { id: 'composerReadiness.mount', defaultMessage: 'Mount {model}' },
  loadHere: {
    id: 'composerReadiness.loadHere',
    defaultMessage: 'Load {model} here{size, select, none {} other { ({size} GB)}}',
  },
  runHere: { id: 'composerReadiness.runHere', defaultMessage: 'Run on this Mac instead' },
  switchingHere: { id: 'composerReadiness.switchingHere', defaultMessage: 'Moving chat to this Mac…' },
  runHereHint: {
    id: 'composerReadiness.runHereHint',
    defaultMessage: 'Stops sending chat to {peer} and runs it on this Mac',
  },
})

export const nodeStepMessages = defineMessages({
  takeOverGone: { id: 'nodes.takeOverGone', defaultMessage: 'This chat’s message no longer waits for {node}.' },
  displacedActionFailed: { id: 'nodes.displacedActionFailed', defaultMessage: 'That did not work: {error}' },
  refusedMakeRoom: { id: 'nodes.refusedMakeRoom', defaultMessage: 'Make room' },
  displacedKeep: { id: 'nodes.displacedKeep', defaultMessage: 'Keep {node} loaded' },
  displacedKeepHint: {
    id: 'nodes.displacedKeepHint',
    defaultMessage: 'Loads {node} back now, and never stops it for another node',
  },
  displacedUse: { id: 'nodes.displacedUse', defaultMessage: 'Use {next} instead' },
})
