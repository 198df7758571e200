import { defineMessages } from '../../../../i18n/define-messages.ts'

export const poolMessages = defineMessages({
  nodesTitle: { id: 'swarmSettings.nodesTitle', defaultMessage: 'Nodes' },
  nodesDesc: {
    id: 'swarmSettings.nodesDesc',
    defaultMessage: 'Share: relative share of work across nodes — higher gets more tasks.',
  },
  shareLabel: { id: 'swarmSettings.shareLabel', defaultMessage: 'Share' },
  emptyTitle: { id: 'swarmSettings.emptyTitle', defaultMessage: 'No nodes yet' },
  emptyBody: {
    id: 'swarmSettings.emptyBody',
    defaultMessage: 'Add one with “Add node” — it joins the pool the moment the add commits.',
  },
  addNode: { id: 'swarmSettings.addNode', defaultMessage: 'Add node' },
  autoChip: { id: 'swarmSettings.autoChip', defaultMessage: 'auto' },
  autoChipTitle: {
    id: 'swarmSettings.autoChipTitle',
    defaultMessage: 'Discovered live from LM Studio — joins the pool automatically',
  },
  awaitingChip: { id: 'swarmSettings.awaitingChip', defaultMessage: 'awaiting fleet routing' },
  awaitingChipTitle: {
    id: 'swarmSettings.awaitingChipTitle',
    defaultMessage: 'A remote machine’s MLX node — saved in the pool, served once per-node engine routing ships',
  },
  reassignAria: { id: 'swarmSettings.reassignAria', defaultMessage: 'Reassign provider' },
  removeAria: { id: 'swarmSettings.removeAria', defaultMessage: 'Remove node' },
  removeTitle: { id: 'swarmSettings.removeTitle', defaultMessage: 'Remove node' },
  removeMessage: {
    id: 'swarmSettings.removeMessage',
    defaultMessage: '{id} leaves the swarm pool. No model files are touched; you can add it again any time.',
  },
  removeConfirm: { id: 'swarmSettings.removeConfirm', defaultMessage: 'Remove' },
  reassignTitle: { id: 'swarmSettings.reassignTitle', defaultMessage: 'Reassign provider' },
  reassignMessage: {
    id: 'swarmSettings.reassignMessage',
    defaultMessage:
      'Changing what serves {id} works by REMOVING the node and RE-ADDING it under the provider you pick next. Nothing changes until the new add commits.',
  },
  reassignConfirm: { id: 'swarmSettings.reassignConfirm', defaultMessage: 'Pick new provider' },
  node: { id: 'swarmSettings.node', defaultMessage: 'Node' },
  provider: { id: 'swarmSettings.provider', defaultMessage: 'Provider' },
  model: { id: 'swarmSettings.model', defaultMessage: 'Model' },
  nodeMark: { id: 'swarmSettings.nodeMark', defaultMessage: 'node {name}' },
  modelsUnread: { id: 'swarmSettings.modelsUnread', defaultMessage: 'Could not list the engine’s local models.' },
})

export const modelCellMessages = defineMessages({
  pickAria: { id: 'nodeModelCell.pickAria', defaultMessage: 'Model for {node}' },
  servingNow: { id: 'nodeModelCell.servingNow', defaultMessage: 'serving now' },
  chatHere: { id: 'nodeModelCell.chatHere', defaultMessage: 'Chat: {model}' },
  chatFollows: { id: 'nodeModelCell.chatFollows', defaultMessage: 'Chat follows your Run: {model}' },
  chatFollowsTitle: {
    id: 'nodeModelCell.chatFollowsTitle',
    defaultMessage:
      'You started {served} on this Mac, so chat goes to it on this node. The node stays set to {set} for swarm builds and benchmarks.',
  },
  chatGone: {
    id: 'nodeModelCell.chatGone',
    defaultMessage: 'Chat uses {model}: the set model is no longer on this Mac',
  },
  chatGoneTitle: {
    id: 'nodeModelCell.chatGoneTitle',
    defaultMessage:
      '{set} is no longer on this Mac, so chat goes to {served}, which this Mac’s engine serves. Pick a model here to set this node again.',
  },
  chatEngineModel: {
    id: 'nodeModelCell.chatEngineModel',
    defaultMessage: 'Chat uses {model}, this Mac’s engine model',
  },
  chatEngineModelTitle: {
    id: 'nodeModelCell.chatEngineModelTitle',
    defaultMessage:
      'This Mac’s engine serves {served}, the model its settings name, so chat goes to it on this node. The node stays set to {set} for swarm builds and benchmarks.',
  },
  engineServes: { id: 'nodeModelCell.engineServes', defaultMessage: 'Engine serves {model}' },
  notServed: { id: 'nodeModelCell.notServed', defaultMessage: 'Not served: this Mac’s engine runs {model}' },
  notServedTitle: {
    id: 'nodeModelCell.notServedTitle',
    defaultMessage:
      'This node is set to {set}, but this Mac’s engine serves {served}. Work routed to this node has no engine for its model until {set} runs here.',
  },
  noModels: { id: 'nodeModelCell.noModels', defaultMessage: 'No model on this Mac matches.' },
  saveFailed: { id: 'nodeModelCell.saveFailed', defaultMessage: 'Not saved: {error}' },
})
