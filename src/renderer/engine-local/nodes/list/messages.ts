import { defineMessages } from '../../../../i18n/define-messages.ts'

export const nodeListMessages = defineMessages({
  started: { id: 'nodes.started', defaultMessage: '{node} is serving.' },
  startAction: { id: 'nodes.startAction', defaultMessage: 'Start {node}' },
  startTitle: { id: 'nodes.startTitle', defaultMessage: 'Start {node}?' },
  startStops: { id: 'nodes.startStops', defaultMessage: 'Starting it stops {names}.' },
  keepRunning: { id: 'nodes.keepRunning', defaultMessage: 'Keep {names}' },
  stopAction: { id: 'nodes.stopAction', defaultMessage: 'Stop {node}' },
  saved: { id: 'nodes.saved', defaultMessage: 'Saved.' },
  new: { id: 'nodes.new', defaultMessage: 'New node' },
  readFailed: { id: 'nodes.readFailed', defaultMessage: 'Your nodes could not be read' },
  retry: { id: 'nodes.retry', defaultMessage: 'Read again' },
  reading: { id: 'nodes.reading', defaultMessage: 'Reading your nodes…' },
  swarmUnreadable: { id: 'nodes.swarmUnreadable', defaultMessage: 'Your swarm pool could not be read' },
  emptyTitle: { id: 'nodes.emptyTitle', defaultMessage: 'No nodes yet' },
  emptyBody: { id: 'nodes.emptyBody', defaultMessage: 'Connect your Macs and run a model, or add a cloud model.' },
  emptyWithModel: {
    id: 'nodes.emptyWithModel',
    defaultMessage: 'You can start chatting with {model} right away. Make a node to use other models too.',
  },
  setUpMacs: { id: 'nodes.setUpMacs', defaultMessage: 'Set up your Macs' },
  groupMacs: { id: 'nodes.groupMacs', defaultMessage: 'On your Macs · Quorvane MLX' },
  manageMacs: { id: 'nodes.manageMacs', defaultMessage: 'Manage Macs and models' },
  oneMacHint: { id: 'nodes.oneMacHint', defaultMessage: 'Add another Mac to run models too big for this one' },
  groupCloud: { id: 'nodes.groupCloud', defaultMessage: 'In the cloud' },
  manageCloud: { id: 'nodes.manageCloud', defaultMessage: 'Manage cloud providers' },
  removedPoolNodes: {
    id: 'nodes.removedPoolNodes',
    defaultMessage:
      '{count, plural, one {# node you removed from your swarm pool is not shown} other {# nodes you removed from your swarm pool are not shown}}',
  },
  showRemovedPoolNodes: { id: 'nodes.showRemovedPoolNodes', defaultMessage: 'Show removed pool nodes' },
  lmStudioHidden: {
    id: 'nodes.lmStudioHidden',
    defaultMessage:
      '{count, plural, one {# LM Studio device} other {# LM Studio devices}} in your swarm config {count, plural, one {is} other {are}} not shown here',
  },
})
