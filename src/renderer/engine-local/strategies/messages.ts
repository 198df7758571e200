import { defineMessages } from '../../../i18n/define-messages.ts'

export const sentenceMessages = defineMessages({
  sentenceFailoverOne: { id: 'strategies.sentenceFailoverOne', defaultMessage: '{role} runs on {first}.' },
  sentenceFailoverMany: {
    id: 'strategies.sentenceFailoverMany',
    defaultMessage: '{role} runs on {first}. If it can’t run, on {rest}.',
  },
  sentenceOverflowOne: {
    id: 'strategies.sentenceOverflowOne',
    defaultMessage: '{role} runs on {first}; when it is busy, the work waits for it.',
  },
  sentenceOverflowMany: {
    id: 'strategies.sentenceOverflowMany',
    defaultMessage: '{role} runs on {first}; when it is busy, the extra work goes to {rest}.',
  },
  sentenceShareOne: { id: 'strategies.sentenceShareOne', defaultMessage: '{role} runs on {first}.' },
  sentenceShareMany: { id: 'strategies.sentenceShareMany', defaultMessage: '{role} is shared: {parts}.' },
  sentenceThen: { id: 'strategies.sentenceThen', defaultMessage: '{earlier}, then {next}' },
  sentenceSharePart: {
    id: 'strategies.sentenceSharePart',
    defaultMessage: '{node} {weight, plural, one {# part} other {# parts}}',
  },
  sentenceUseNextMany: {
    id: 'strategies.sentenceUseNextMany',
    defaultMessage: 'If {node} isn’t loaded, {next} takes the work meanwhile and nothing is loaded.',
  },
  sentenceUseNextLast: {
    id: 'strategies.sentenceUseNextLast',
    defaultMessage: 'If {node} isn’t loaded, no node after it can take the work, so it is refused with the reason.',
  },
  sentenceJoin: { id: 'strategies.sentenceJoin', defaultMessage: '{main} {clause}' },
  tagOverflow: { id: 'strategies.tagOverflow', defaultMessage: '{chain} (the next when busy)' },
  tagShare: { id: 'strategies.tagShare', defaultMessage: '{chain} (share {ratio})' },
  sameAs: { id: 'strategies.sameAs', defaultMessage: 'Same as {role}' },
  sentenceLoadUnmeasured: {
    id: 'strategies.sentenceLoadUnmeasured',
    defaultMessage:
      'If {node} isn’t loaded, it loads and {who, select, chat {your turn waits} other {the task waits}}; its first load is not measured yet.',
  },
  sentenceLoadMeasured: {
    id: 'strategies.sentenceLoadMeasured',
    defaultMessage:
      'If {node} isn’t loaded, it loads and {who, select, chat {your turn waits} other {the task waits}} (about {duration}).',
  },
})

export const fitMessages = defineMessages({
  loadAbout: {
    id: 'strategies.loadAbout',
    defaultMessage: 'about {duration}, {count, plural, one {# load} other {# loads}} measured',
  },
  loadUnmeasured: { id: 'strategies.loadUnmeasured', defaultMessage: 'load not measured yet' },
  wayLoad: { id: 'strategies.wayLoad', defaultMessage: '{node} ({load})' },
  noWays: {
    id: 'strategies.noWays',
    defaultMessage: 'nothing loads: every node here is in the cloud or follows this Mac’s engine',
  },
  noSwaps: { id: 'strategies.noSwaps', defaultMessage: 'one way ({node}), no swaps' },
  swapsSummary: {
    id: 'strategies.swapsSummary',
    defaultMessage: '{count, plural, other {# ways}}, one at a time: each switch stops one and loads the other',
  },
  swapPair: { id: 'strategies.swapPair', defaultMessage: '{a} ⇄ {b}' },
  delegateSwaps: {
    id: 'strategies.delegateSwaps',
    defaultMessage: 'Each delegate call swaps twice: to {build} and back to {chat}',
  },
  shareTwoWays: {
    id: 'strategies.shareTwoWays',
    defaultMessage: '{role}: sharing between {a} and {b} would stop one to load the other on every turn',
  },
  overflowTwoWays: {
    id: 'strategies.overflowTwoWays',
    defaultMessage: '{role}: overflowing from {a} to {b} would stop one to load the other whenever {a} is busy',
  },
  unknownNode: { id: 'strategies.unknownNode', defaultMessage: '{id} is not a node any more' },
  onYourMacs: { id: 'strategies.onYourMacs', defaultMessage: 'On your Macs' },
  onYourMacsTitle: { id: 'strategies.onYourMacsTitle', defaultMessage: 'On your Macs' },
  oneWayRule: {
    id: 'strategies.oneWayRule',
    defaultMessage:
      'Your Macs run one model at a time for Vesk on this Mac — on one Mac or split across them. Nodes in this strategy that run differently take turns: each switch stops one and starts the other.',
  },
  noWaysPanel: { id: 'strategies.noWaysPanel', defaultMessage: 'Nothing loads on your Macs for this strategy.' },
  oneWay: {
    id: 'strategies.oneWay',
    defaultMessage: 'Only {node} runs on your Macs for this strategy, so nothing switches.',
  },
  wayRow: { id: 'strategies.wayRow', defaultMessage: '{node}: {load}' },
  swapPairWarn: {
    id: 'strategies.swapPairWarn',
    defaultMessage: '{a} ⇄ {b}: each switch between them stops one and loads the other.',
  },
  cloudRow: { id: 'strategies.cloudRow', defaultMessage: '{node}: always available' },
  followsRow: {
    id: 'strategies.followsRow',
    defaultMessage: '{node}: uses whatever this Mac is running; it never starts a model itself',
  },
})

export const buildsMessages = defineMessages({
  buildsSplit: {
    id: 'strategies.buildsSplit',
    defaultMessage: '{node} is a split; swarm builds reach Quorvane MLX only through this Mac’s single engine',
  },
  buildsRemote: {
    id: 'strategies.buildsRemote',
    defaultMessage: '{node} runs on {mac}; swarm builds reach Quorvane MLX only through this Mac’s single engine',
  },
  buildsOtherModel: {
    id: 'strategies.buildsOtherModel',
    defaultMessage: 'Swarm builds on this Mac’s engine run {model}; choose {node}’s model in Run it first',
  },
  buildsCloudPlanner: {
    id: 'strategies.buildsCloudPlanner',
    defaultMessage: 'Planning on {node}: the engine replaces a cloud planner with a model LM Studio has loaded',
  },
  buildsChecking: { id: 'strategies.buildsChecking', defaultMessage: 'Checking whether swarm builds can use it…' },
  buildsUnread: {
    id: 'strategies.buildsUnread',
    defaultMessage: 'Whether swarm builds can use it could not be read: {error}',
  },
  buildsCan: { id: 'strategies.buildsCan', defaultMessage: 'Swarm builds can use this strategy.' },
  buildsLmStudioJoin: {
    id: 'strategies.buildsLmStudioJoin',
    defaultMessage: 'LM Studio models loaded on your fleet also join this build',
  },
  buildsCantUse: { id: 'strategies.buildsCantUse', defaultMessage: 'Swarm builds can’t use this strategy:' },
  buildsTitle: { id: 'strategies.buildsTitle', defaultMessage: 'Swarm builds' },
  buildsUnsaved: { id: 'strategies.buildsUnsaved', defaultMessage: 'Checked as you edit; nothing is saved yet.' },
})

export const strategyListMessages = defineMessages({
  subtitle: {
    id: 'strategies.subtitle',
    defaultMessage:
      'A strategy says which node does what: its roles, the order to try nodes in, and when to use the next one.',
  },
  chatNodeSets: {
    id: 'strategies.chatNodeSets',
    defaultMessage:
      '{count, plural, one {# chat has its own node set, made from its chip: it runs there, not listed here} other {# chats have their own node sets, made from their chips: they run there, not listed here}}',
  },
  new: { id: 'strategies.new', defaultMessage: 'New strategy' },
  readFailed: { id: 'strategies.readFailed', defaultMessage: 'Your strategies could not be read' },
  retry: { id: 'strategies.retry', defaultMessage: 'Read again' },
  reading: { id: 'strategies.reading', defaultMessage: 'Reading your strategies…' },
  linkLabel: { id: 'strategies.linkLabel', defaultMessage: 'Link' },
  noSuchStrategy: {
    id: 'strategies.noSuchStrategy',
    defaultMessage: 'There is no strategy “{id}”. It may have been removed.',
  },
  dismiss: { id: 'strategies.dismiss', defaultMessage: 'Close' },
  emptyTitle: { id: 'strategies.emptyTitle', defaultMessage: 'No strategies yet' },
  emptyBody: {
    id: 'strategies.emptyBody',
    defaultMessage:
      'Make one to say which node chats use first, which node takes over when it can’t run, and which nodes swarm builds use.',
  },
  defaultName: { id: 'strategies.defaultName', defaultMessage: 'New strategy' },
  actionFailed: { id: 'strategies.actionFailed', defaultMessage: 'The change could not be saved' },
  saved: { id: 'strategies.saved', defaultMessage: 'Saved.' },
  removeTitle: { id: 'strategies.removeTitle', defaultMessage: 'Remove {name}?' },
  removeBody: { id: 'strategies.removeBody', defaultMessage: 'The strategy is removed. Its nodes stay as they are.' },
  removeNewChatsAuto: {
    id: 'strategies.removeNewChatsAuto',
    defaultMessage: 'Start new chats on Any node (Auto) instead',
  },
  removeNewChatsAutoWhy: {
    id: 'strategies.removeNewChatsAutoWhy',
    defaultMessage: 'New chats start on this strategy now, so it can’t be removed on its own.',
  },
  removeBuildsPool: {
    id: 'strategies.removeBuildsPool',
    defaultMessage: 'Let swarm builds use your swarm pool instead',
  },
  removeBuildsPoolWhy: {
    id: 'strategies.removeBuildsPoolWhy',
    defaultMessage: 'Swarm builds use this strategy now, so it can’t be removed on its own.',
  },
})

export const strategyCardMessages = defineMessages({
  badgeChats: { id: 'strategies.badgeChats', defaultMessage: 'New chats start here' },
  badgeBuilds: { id: 'strategies.badgeBuilds', defaultMessage: 'Swarm builds use this' },
  edit: { id: 'strategies.edit', defaultMessage: 'Edit' },
  useForChats: { id: 'strategies.useForChats', defaultMessage: 'Use for new chats' },
  useForBuilds: { id: 'strategies.useForBuilds', defaultMessage: 'Use for swarm builds' },
  more: { id: 'strategies.more', defaultMessage: 'More for {name}' },
  duplicate: { id: 'strategies.duplicate', defaultMessage: 'Duplicate' },
  remove: { id: 'strategies.remove', defaultMessage: 'Remove' },
})

export const selectorMessages = defineMessages({
  forNewChats: { id: 'nodes.forNewChats', defaultMessage: 'New chats start on:' },
  optionStrategy: { id: 'nodes.optionStrategy', defaultMessage: '{name} (strategy)' },
  optionNode: { id: 'nodes.optionNode', defaultMessage: '{name} (node)' },
  forBuilds: { id: 'nodes.forBuilds', defaultMessage: 'Swarm builds use:' },
  pool: { id: 'nodes.pool', defaultMessage: 'Your swarm pool' },
  buildsChecking: { id: 'nodes.buildsChecking', defaultMessage: 'checking…' },
  useMissing: { id: 'nodes.useMissing', defaultMessage: '{id} (no longer defined)' },
  useFailed: { id: 'nodes.useFailed', defaultMessage: 'The change could not be saved' },
  useNotSaved: { id: 'nodes.useNotSaved', defaultMessage: 'Not changed' },
})
