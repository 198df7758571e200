import { defineMessages } from '../../../i18n/define-messages.ts'

export const wayMessages = defineMessages({
  best: { id: 'placementCard.best', defaultMessage: 'Best' },
  bestNow: { id: 'placementCard.bestNow', defaultMessage: 'Best you can start now' },
  runHere: { id: 'placementCard.runHere', defaultMessage: 'Run on this Mac' },
  runOn: { id: 'placementCard.runOn', defaultMessage: 'Run on {name}' },
  runAcross: {
    id: 'placementCard.runAcross',
    defaultMessage: 'Run across {count, plural, =2 {both Macs} other {# Macs}}',
  },
  runAcrossAny: { id: 'placementCard.runAcrossAny', defaultMessage: 'Run across your Macs' },
  tensorKind: { id: 'placementCard.tensorKind', defaultMessage: 'tensor split · {link}' },
  pipelineKind: { id: 'placementCard.pipelineKind', defaultMessage: 'pipeline split · {link}' },
  splitOver: { id: 'placementCard.splitOver', defaultMessage: 'split {link}' },
  splitPlain: { id: 'placementCard.splitPlain', defaultMessage: 'split' },
  writes: { id: 'placementCard.writes', defaultMessage: '~{value} tok/s writing' },
  reads: { id: 'placementCard.reads', defaultMessage: '~{value} tok/s reading' },
  readsWholeTurn: {
    id: 'placementCard.readsWholeTurn',
    defaultMessage: '~{value} tok/s through a whole document turn, answer included',
  },
  total: { id: 'placementCard.total', defaultMessage: '~{value} tok/s total at {concurrency} at once' },
  range: { id: 'placementCard.range', defaultMessage: '{low}–{high}' },
  middleHalf: { id: 'placementCard.middleHalf', defaultMessage: '{low}–{high} middle half' },
  context: { id: 'placementCard.context', defaultMessage: '{tokens} context' },
  measured: {
    id: 'placementCard.measured',
    defaultMessage: '{runs, plural, one {measured · # run} other {measured · # runs}}',
  },
  estimated: { id: 'placementCard.estimated', defaultMessage: 'estimated' },
  others: { id: 'placementCard.others', defaultMessage: '{count, plural, one {# other split} other {# other splits}}' },
  slower: { id: 'placementCard.slower', defaultMessage: 'Slower for this: ~{mine} vs ~{best} tok/s' },
  tied: {
    id: 'placementCard.tied',
    defaultMessage: 'As fast within the error (~{mine} vs ~{best} tok/s), but needs more Macs',
  },
  short: { id: 'placementCard.short', defaultMessage: 'Does not fit: short {gb} on {node}' },
  shortSplit: { id: 'placementCard.shortSplit', defaultMessage: 'Does not fit: short {gb}' },
  fitUnknown: { id: 'placementCard.fitUnknown', defaultMessage: 'Fit unknown' },
  noFigureReason: { id: 'placementCard.noFigureReason', defaultMessage: 'No speed figure' },
  contextBelowChats: {
    id: 'placementCard.contextBelowChats',
    defaultMessage: 'fits only {context} tokens of context — your chats here reach about {need}',
  },
  smallerContext: { id: 'placementCard.smallerContext', defaultMessage: 'fits only at {tokens} context' },
  tradeOffReadsFaster: {
    id: 'placementCard.tradeOffReadsFaster',
    defaultMessage:
      '{name} alone fits this model. Split across your Macs it writes ~{splitWrite} tok/s against ~{singleWrite} there, and reads prompts {ratio}× faster (~{splitRead} vs ~{singleRead} tok/s) — worth it only when prompts are long and replies short.',
  },
  tradeOffReadsSlower: {
    id: 'placementCard.tradeOffReadsSlower',
    defaultMessage:
      '{name} alone fits this model. Split across your Macs it writes ~{splitWrite} tok/s against ~{singleWrite} there, and reads prompts slower too (~{splitRead} vs ~{singleRead} tok/s).',
  },
  tradeOffWritesOnly: {
    id: 'placementCard.tradeOffWritesOnly',
    defaultMessage:
      '{name} alone fits this model. Split across your Macs it writes ~{splitWrite} tok/s against ~{singleWrite} there.',
  },
  liveMounting: { id: 'placementCard.live.mounting', defaultMessage: 'Mounting' },
  liveRunning: { id: 'placementCard.live.running', defaultMessage: 'Running' },
  liveFailed: { id: 'placementCard.live.failed', defaultMessage: 'Failed' },
  liveReconnecting: { id: 'placementCard.live.reconnecting', defaultMessage: 'Reconnecting' },
})

export const badgeMessages = defineMessages({
  badgeThisMac: { id: 'placementCard.badgeThisMac', defaultMessage: 'Fits this Mac' },
  badgePeer: { id: 'placementCard.badgePeer', defaultMessage: 'Fits {name}' },
  badgeEvery: {
    id: 'placementCard.badgeEvery',
    defaultMessage: 'Fits {count, plural, =2 {both Macs} other {all # Macs}}',
  },
  badgeBoth: { id: 'placementCard.badgeBoth', defaultMessage: 'Needs both Macs' },
  badgeTooBig: { id: 'placementCard.badgeTooBig', defaultMessage: 'Too big, short {gb}' },
  badgeUnknown: { id: 'placementCard.badgeUnknown', defaultMessage: 'Fit unknown' },
  badgeOnceStops: {
    id: 'placementCard.badgeOnceStops',
    defaultMessage: '{badge} · fits once {models} {count, plural, one {stops} other {stop}}',
  },
})
