import { defineMessages } from '../../../i18n/define-messages.ts'

export const cardMessages = defineMessages({
  runIt: { id: 'placementCard.runIt', defaultMessage: 'Run it' },
  goalLabel: { id: 'placementCard.goalLabel', defaultMessage: 'What matters most' },
  goalChat: { id: 'placementCard.goalChat', defaultMessage: 'Chat' },
  goalLong: { id: 'placementCard.goalLong', defaultMessage: 'Long documents' },
  goalMany: { id: 'placementCard.goalMany', defaultMessage: 'Many requests' },
  planning: { id: 'placementCard.planning', defaultMessage: 'Measuring your Macs and the model…' },
  planFailed: { id: 'placementCard.planFailed', defaultMessage: 'Could not plan' },
  noPlanWays: {
    id: 'placementCard.noPlanWays',
    defaultMessage: 'Without a plan there is no speed figure — every way can still be started.',
  },
  refresh: { id: 'placementCard.refresh', defaultMessage: 'Plan again' },
  storeErrors: { id: 'placementCard.storeErrors', defaultMessage: 'Unreadable lines in the measurement store' },
  noticeDetails: { id: 'placementCard.noticeDetails', defaultMessage: 'Details' },
  run: { id: 'placementCard.run', defaultMessage: 'Run' },
  starting: { id: 'placementCard.starting', defaultMessage: 'Starting…' },
  stop: { id: 'placementCard.stop', defaultMessage: 'Stop' },
  measure: { id: 'placementCard.measure', defaultMessage: 'Measure speed' },
  measuring: { id: 'placementCard.measuring', defaultMessage: 'Measuring: a ~2k-token prompt, then 256 tokens…' },
  measureFirst: {
    id: 'placementCard.measureFirst',
    defaultMessage: 'Running and not measured yet — Measure speed replaces the estimate with this Mac’s own number.',
  },
  stopsFirst: { id: 'placementCard.stopsFirst', defaultMessage: 'Run stops {model} on {where} first.' },
  fitsOnceStops: {
    id: 'placementCard.fitsOnceStops',
    defaultMessage: 'Fits once {model} stops — Run stops it on {where} first.',
  },
  tooSmallForLive: {
    id: 'placementCard.tooSmallForLive',
    defaultMessage: 'Its {context} context is under the {live} tokens the conversation being answered holds now.',
  },
  splitContextFixed: {
    id: 'placementCard.splitContextFixed',
    defaultMessage:
      'Its {tokens} context was sized from the memory free when it started, and stays that size while it runs — restart it with more memory free to grow it.',
  },
  copyFirst: {
    id: 'placementCard.copyFirst',
    defaultMessage: 'Copy to {name} first · {kind, select, thunderbolt {Thunderbolt} other {network}}',
  },
  copyFirstMinutes: {
    id: 'placementCard.copyFirstMinutes',
    defaultMessage:
      'Copy to {name} first (~{minutes} min over {kind, select, thunderbolt {Thunderbolt} other {the network}})',
  },
  copyFirstWhy: {
    id: 'placementCard.copyFirstWhy',
    defaultMessage: '{model} ({size}) is not on {name} yet; the start goes on by itself once it lands.',
  },
  splitStopTooLong: {
    id: 'placementCard.splitStopTooLong',
    defaultMessage: 'The split didn’t stop within 2 minutes.',
  },
  splitBuildTooLong: {
    id: 'placementCard.splitBuildTooLong',
    defaultMessage: 'Building Vesk’s Python took longer than 30 minutes, so nothing was started.',
  },
  copying: { id: 'placementCard.copying', defaultMessage: 'Copying to {name} — {pct}%' },
  copyingThen: {
    id: 'placementCard.copyingThen',
    defaultMessage: 'Copying to {name} — {pct}% · it starts when the copy lands',
  },
  startsOnceAnswered: {
    id: 'placementCard.startsOnceAnswered',
    defaultMessage: 'The model is on {name} now. It starts when the current answer is finished.',
  },
  copyThenFailed: {
    id: 'placementCard.copyThenFailed',
    defaultMessage: 'The copy to {name} did not finish, so nothing started: {reason}',
  },
  details: { id: 'placementCard.details', defaultMessage: 'Details' },
  detailsMeta: { id: 'placementCard.detailsMeta', defaultMessage: 'set up, preflight, checks, events' },
  saveAsNode: { id: 'placementCard.saveAsNode', defaultMessage: 'Save as node' },
  saveOffer: {
    id: 'placementCard.saveOffer',
    defaultMessage: 'Save this way as a node so chats and builds can pick it',
  },
  savedAs: { id: 'placementCard.savedAs', defaultMessage: 'Saved as the node “{name}”.' },
  alreadyNode: { id: 'placementCard.alreadyNode', defaultMessage: 'Already a node: “{name}”.' },
  openInNodes: { id: 'placementCard.openInNodes', defaultMessage: 'Open in Nodes' },
  saveRefused: { id: 'placementCard.saveRefused', defaultMessage: 'Not saved: {reason}' },
  saveNothingRunning: {
    id: 'placementCard.saveNothingRunning',
    defaultMessage: '{model} is not running on any way shown here — pick the running model above.',
  },
  started: { id: 'placementCard.started', defaultMessage: 'Starting — this card follows it.' },
  switching: {
    id: 'placementCard.switching',
    defaultMessage: 'Stopping {model} where it runs now ({where}) so this way gets its memory…',
  },
  switchStopFailed: {
    id: 'placementCard.switchStopFailed',
    defaultMessage: 'Nothing started: {model} could not be stopped where it runs now ({where}): {reason}',
  },
  actionFailed: { id: 'placementCard.actionFailed', defaultMessage: 'The action failed' },
  refusedUnnamed: { id: 'placementCard.refusedUnnamed', defaultMessage: 'Refused, and Vesk named no reason' },
  splitUnsavedEdits: {
    id: 'placementCard.splitUnsavedEdits',
    defaultMessage:
      'The split has edits not saved yet under Details › Advanced — Save them (or Revert) first: Run starts the saved setup, and would start without them.',
  },
  splitNoPeers: {
    id: 'placementCard.splitNoPeers',
    defaultMessage: 'Vesk planned this split without another Mac — open Details › Set up.',
  },
  splitChecking: { id: 'placementCard.splitChecking', defaultMessage: 'Checking {nodes} for {model}…' },
  splitBuilding: { id: 'placementCard.splitBuilding', defaultMessage: 'Building Vesk’s Python on {nodes}…' },
  splitBuildFailed: {
    id: 'placementCard.splitBuildFailed',
    defaultMessage: 'Vesk’s Python did not build on {node}: {reason}',
  },
  splitStarting: { id: 'placementCard.splitStarting', defaultMessage: 'Starting {model} across {nodes}…' },
  splitOvertaken: {
    id: 'placementCard.splitOvertaken',
    defaultMessage:
      'Nothing started: {other} was started in the meantime ({where}). Run {model} again to switch to it.',
  },
  splitNotSplittable: { id: 'placementCard.splitNotSplittable', defaultMessage: 'Vesk found no way to split {model}.' },
  splitModelMissing: {
    id: 'placementCard.splitModelMissing',
    defaultMessage: '{model} is not on {nodes} yet — copy it there, then Run.',
  },
  splitNoUv: {
    id: 'placementCard.splitNoUv',
    defaultMessage: 'Vesk cannot build her Python on {nodes}: there is no uv there.',
  },
  splitNotFound: {
    id: 'placementCard.splitNotFound',
    defaultMessage: 'Vesk could not find what the split needs: {items}',
  },
  runnerUpdating: { id: 'placementCard.runnerUpdating', defaultMessage: 'Updating the split’s runner on {nodes}…' },
  runnerStep: {
    id: 'placementCard.runnerStep',
    defaultMessage:
      '{step, select, check {checking} uv {finding uv} venv {making the env} install {installing} done {done} fail {failed} other {starting}}',
  },
  stopSplitTitle: { id: 'placementCard.stopSplitTitle', defaultMessage: 'Stop the split?' },
  stopSplitMessage: {
    id: 'placementCard.stopSplitMessage',
    defaultMessage: 'Every part on {nodes} is stopped and verified gone. Requests in flight are cut off.',
  },
  keepRunning: { id: 'placementCard.keepRunning', defaultMessage: 'Keep running' },
  stopSplitAction: { id: 'placementCard.stopSplitAction', defaultMessage: 'Stop the split' },
  stopRouteAction: { id: 'placementCard.stopRouteAction', defaultMessage: 'Stop serving from {name}' },
  measuredResult: {
    id: 'placementCard.measuredResult',
    defaultMessage: 'Measured: {decode} tok/s writing, {prefill} tok/s reading',
  },
  saveNoPlan: {
    id: 'placementCard.saveNoPlan',
    defaultMessage: 'Vesk has no plan for this way, so she cannot say which Macs it runs on.',
  },
  thisMac: { id: 'placementCard.thisMac', defaultMessage: 'this Mac' },
  yourMacs: { id: 'placementCard.yourMacs', defaultMessage: 'your Macs' },
})
