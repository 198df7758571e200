import { defineMessages } from '../../../../i18n/define-messages.ts'

export const refusalMessages = defineMessages({
  refused: { id: 'nodes.refused', defaultMessage: 'Not removed' },
  removeBlocked: {
    id: 'nodes.removeBlocked',
    defaultMessage:
      '{count, plural, one {Tick the box above to remove it} other {Tick the # boxes above to remove it}}',
  },
  cancel: { id: 'nodes.cancel', defaultMessage: 'Cancel' },
  removeConfirm: { id: 'nodes.removeConfirm', defaultMessage: 'Remove' },
})

export const nodeRemovalMessages = defineMessages({
  removeAlsoFromStrategies: {
    id: 'nodes.removeAlsoFromStrategies',
    defaultMessage: 'Also remove it from {strategies}',
  },
  removeAlsoFromUsingStrategies: {
    id: 'nodes.removeAlsoFromUsingStrategies',
    defaultMessage: 'Also remove it from the strategies that use it',
  },
  removeAlsoFromStrategiesWhy: {
    id: 'nodes.removeAlsoFromStrategiesWhy',
    defaultMessage:
      '{count, plural, one {A strategy uses this node} other {# strategies use this node}}, so it can’t be removed on its own.',
  },
  removeAlsoFromChatNodeSets: {
    id: 'nodes.removeAlsoFromChatNodeSets',
    defaultMessage:
      '{count, plural, one {Also take it out of # chat’s node set} other {Also take it out of # chats’ node sets}}',
  },
  removeAlsoFromChatNodeSetsWhy: {
    id: 'nodes.removeAlsoFromChatNodeSetsWhy',
    defaultMessage:
      '{count, plural, one {A chat runs on it with other nodes} other {# chats run on it with other nodes}}. A chat left with no node is told so on its next message.',
  },
  removeNewChatsAuto: { id: 'nodes.removeNewChatsAuto', defaultMessage: 'Start new chats on Any node (Auto) instead' },
  removeNewChatsDefault: { id: 'nodes.removeNewChatsDefault', defaultMessage: 'Start new chats on {model} instead' },
  removeNewChatsAutoWhy: {
    id: 'nodes.removeNewChatsAutoWhy',
    defaultMessage: 'New chats start on this node now, so it can’t be removed on its own.',
  },
  removeLiveChats: {
    id: 'nodes.removeLiveChats',
    defaultMessage: 'Remove it anyway: {count, plural, one {# chat is} other {# chats are}} set to this node',
  },
  removeLiveChatsWhy: {
    id: 'nodes.removeLiveChatsWhy',
    defaultMessage:
      '{count, plural, one {Its} other {Their}} next message will say the node was removed and ask you to pick another.',
  },
  removeTitle: { id: 'nodes.removeTitle', defaultMessage: 'Remove {node}?' },
  removePoolBody: {
    id: 'nodes.removePoolBody',
    defaultMessage:
      'Only this card goes: its model stays in your swarm pool, so chats on Any node (Auto) keep running on it, and so do swarm builds that use the pool. To bring the card back, choose “Show removed pool nodes” on this page.',
  },
  removeBody: {
    id: 'nodes.removeBody',
    defaultMessage: 'The node is removed from your nodes. Your Macs, models and providers stay as they are.',
  },
})
