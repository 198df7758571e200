import { defineMessages } from '../../../../../i18n/define-messages.ts'

export const addNodeMessages = defineMessages({
  title: { id: 'addNode.title', defaultMessage: 'Add node' },
  reassignTitle: { id: 'addNode.reassignTitle', defaultMessage: 'Reassign {id}' },
  description: {
    id: 'addNode.description',
    defaultMessage: 'A node is made by choosing what serves it: pick a provider, then a model.',
  },
  reassignNotice: {
    id: 'addNode.reassignNotice',
    defaultMessage:
      'Reassigning changes what serves this node: {id} is REMOVED from the pool and re-added under the provider you pick here.',
  },
  providerLabel: { id: 'addNode.providerLabel', defaultMessage: 'Provider' },
  providerPlaceholder: { id: 'addNode.providerPlaceholder', defaultMessage: 'Pick a provider…' },
  providersCaption: {
    id: 'addNode.providersCaption',
    defaultMessage:
      'Node providers are the ones the swarm engine supports — more cloud families arrive with engine support.',
  },
  configureCloud: { id: 'addNode.configureCloud', defaultMessage: 'Configure in Cloud Providers' },
  mlxOneModel: {
    id: 'addNode.mlxOneModel',
    defaultMessage:
      'One Quorvane MLX engine serves one model at a time, shared by every MLX node on that Mac. Adding a node for this Mac loads nothing and stops nothing: it sets the model swarm builds use on this node, and this Mac answers under the node’s name the next time it serves that model. Chat answers from what this Mac serves now — a model you start in Run it — and the node follows it.',
  },
  machineLabel: { id: 'addNode.machineLabel', defaultMessage: 'Mac — one MLX node each' },
  machinePlaceholder: { id: 'addNode.machinePlaceholder', defaultMessage: 'Pick a Mac…' },
  machineCap: {
    id: 'addNode.machineCap',
    defaultMessage:
      '{count, plural, one {# Mac} other {# Macs}} without an MLX node yet — each Mac carries exactly one.',
  },
  machineLocalTag: { id: 'addNode.machineLocalTag', defaultMessage: 'this Mac' },
  machineRemoteTag: { id: 'addNode.machineRemoteTag', defaultMessage: 'remote' },
  machineNoneDiscovered: {
    id: 'addNode.machineNoneDiscovered',
    defaultMessage:
      'Quorvane Link could not name this Mac ({error}) — the node is created for this Mac; name it below.',
  },
  machineAllTaken: {
    id: 'addNode.machineAllTaken',
    defaultMessage:
      'Every linked Mac already has its MLX node — change its model in the Nodes table or remove it first; cloud nodes are unlimited.',
  },
  machineOnlyThisMac: {
    id: 'addNode.machineOnlyThisMac',
    defaultMessage:
      'Only this Mac is linked — your other Macs appear here once they join Quorvane Link (Quorvane MLX › My Macs).',
  },
  remoteAwaiting: {
    id: 'addNode.remoteAwaiting',
    defaultMessage:
      'A remote machine’s MLX node is saved to the pool but AWAITS FLEET ROUTING — the per-node engine endpoints ship in a later phase. Only this machine’s node is served today.',
  },
  mlxLabelLabel: { id: 'addNode.mlxLabelLabel', defaultMessage: 'Node label' },
  mlxLabelPlaceholder: { id: 'addNode.mlxLabelPlaceholder', defaultMessage: 'e.g. workhorse' },
  mlxModelLabel: { id: 'addNode.mlxModelLabel', defaultMessage: 'Model — from the engine’s models folder' },
  mlxModelPlaceholder: { id: 'addNode.mlxModelPlaceholder', defaultMessage: 'Pick a model…' },
  mlxNoModels: {
    id: 'addNode.mlxNoModels',
    defaultMessage:
      'No complete models in the engine’s models folder yet — download one in the Quorvane MLX tab first.',
  },
  mlxAliasPreview: { id: 'addNode.mlxAliasPreview', defaultMessage: 'Served model id: {alias}' },
  duplicateId: {
    id: 'addNode.duplicateId',
    defaultMessage: 'A node named {id} already exists — pick a different label.',
  },
  weightLabel: { id: 'addNode.weightLabel', defaultMessage: 'Weight — higher gets a bigger share of the tasks' },
  addButton: { id: 'addNode.addButton', defaultMessage: 'Add node' },
  reassignButton: { id: 'addNode.reassignButton', defaultMessage: 'Remove & re-add' },
  cancel: { id: 'addNode.cancel', defaultMessage: 'Cancel' },
  done: { id: 'addNode.done', defaultMessage: 'Done' },
})
