import { defineMessages } from '../../../../i18n/define-messages.ts'

export const noNodeReasonMessages = defineMessages({
  mlxDown: { id: 'noNodeNotice.mlxDown', defaultMessage: 'The MLX engine is not running — nothing answers at {base}.' },
  mlxWrongModel: {
    id: 'noNodeNotice.mlxWrongModel',
    defaultMessage: 'The MLX engine serves {served}, but this node is set to {wanted}.',
  },
  routedRemote: {
    id: 'noNodeNotice.routedRemote',
    defaultMessage: 'Serving from {peer} — this Mac’s own engine is set aside while chat goes there.',
  },
  remoteDown: {
    id: 'noNodeNotice.remoteDown',
    defaultMessage: 'Serving from {peer}, but its engine is not answering through Quorvane Link.',
  },
  lmUnreachable: {
    id: 'noNodeNotice.lmUnreachable',
    defaultMessage: 'Nothing answers at {url} — the server this node points to is not running.',
  },
  lmNotListed: {
    id: 'noNodeNotice.lmNotListed',
    defaultMessage: '{model} is not loaded on the server this node points to.',
  },
  busy: { id: 'noNodeNotice.busy', defaultMessage: 'Every slot on this node is busy.' },
  noDevices: {
    id: 'noNodeNotice.noDevices',
    defaultMessage:
      'This chat is on Any node (Auto), which answers only from your swarm pool, and no node in it is on.',
  },
})

export const noNodeCardMessages = defineMessages({
  titleUnmounted: { id: 'noNodeNotice.titleUnmounted', defaultMessage: 'No model is mounted' },
  titleNoNode: { id: 'noNodeNotice.titleNoNode', defaultMessage: 'No node can answer' },
  summary: {
    id: 'noNodeNotice.summary',
    defaultMessage: 'The swarm checked every enabled node and none could take this message.',
  },
  ready: { id: 'noNodeNotice.ready', defaultMessage: 'The node is up — retry to send your message again.' },
  answerOnNextHint: {
    id: 'noNodeNotice.answerOnNextHint',
    defaultMessage:
      'Sends your message again to {next} for this turn only. This chat’s nodes stay as they are, and the next message goes to {lead} again.',
  },
  answerOnNext: { id: 'noNodeNotice.answerOnNext', defaultMessage: 'Answer on {next} for now' },
  chooseNode: { id: 'noNodeNotice.chooseNode', defaultMessage: 'Choose a node' },
  servedElsewhere: { id: 'noNodeNotice.servedElsewhere', defaultMessage: 'Chat goes to {peer} now' },
  lookupFailed: {
    id: 'noNodeNotice.lookupFailed',
    defaultMessage: 'Could not read which model this node mounts: {error}',
  },
  distributedState: { id: 'noNodeNotice.distributedState', defaultMessage: '{mode} · {state}' },
  distributedWrongModel: {
    id: 'noNodeNotice.distributedWrongModel',
    defaultMessage: 'The split serves {served}; this node wants {wanted}.',
  },
  aliasMismatch: {
    id: 'noNodeNotice.aliasMismatch',
    defaultMessage:
      'The MLX engine’s saved model serves {served}; this node wants {wanted}. Pick the model in Providers.',
  },
  noMountTarget: {
    id: 'noNodeNotice.noMountTarget',
    defaultMessage: 'No saved MLX model for this node — pick one in Providers.',
  },
  mounted: { id: 'noNodeNotice.mounted', defaultMessage: 'Mounted' },
  mounting: { id: 'noNodeNotice.mounting', defaultMessage: 'Mounting' },
  mount: { id: 'noNodeNotice.mount', defaultMessage: 'Mount {model}' },
  mountFailed: { id: 'noNodeNotice.mountFailed', defaultMessage: 'Mount failed' },
  chatWithDone: {
    id: 'noNodeNotice.chatWithDone',
    defaultMessage: 'This node now chats with {model} — retry to send your message.',
  },
  chatWith: { id: 'noNodeNotice.chatWith', defaultMessage: 'Chat with {model}' },
  chatWithFailed: {
    id: 'noNodeNotice.chatWithFailed',
    defaultMessage: 'Could not point this node at {model}: {error}',
  },
})
