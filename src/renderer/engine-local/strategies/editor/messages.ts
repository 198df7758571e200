import { defineMessages } from '../../../../i18n/define-messages.ts'

export const editorMessages = defineMessages({
  editTitle: { id: 'strategies.editTitle', defaultMessage: 'Edit {name}' },
  newTitle: { id: 'strategies.newTitle', defaultMessage: 'New strategy' },
  name: { id: 'strategies.name', defaultMessage: 'Strategy' },
  note: { id: 'strategies.note', defaultMessage: 'Note (your words)' },
  refused: { id: 'strategies.refused', defaultMessage: 'Not saved' },
  changedElsewhere: {
    id: 'strategies.changedElsewhere',
    defaultMessage:
      'This strategy was changed in another window while you had it open. Save again to overwrite it with your version.',
  },
  cancel: { id: 'strategies.cancel', defaultMessage: 'Cancel' },
  save: { id: 'strategies.save', defaultMessage: 'Save strategy' },
  usedByBuilds: { id: 'strategies.usedByBuilds', defaultMessage: 'Used by swarm builds.' },
  usedByBuildRole: {
    id: 'strategies.usedByBuildRole',
    defaultMessage: 'Delegates of chats on this strategy, and swarm builds.',
  },
  usedLater: {
    id: 'strategies.usedLater',
    defaultMessage: 'Kept for later: swarm builds use Build for every task for now.',
  },
  setOwn: { id: 'strategies.setOwn', defaultMessage: 'Set its own nodes' },
  colNodes: { id: 'strategies.colNodes', defaultMessage: 'Nodes in order' },
  nodeAt: { id: 'strategies.nodeAt', defaultMessage: '{role}: node {rank}' },
  pickNode: { id: 'strategies.pickNode', defaultMessage: 'Pick a node' },
  weightOf: { id: 'strategies.weightOf', defaultMessage: 'share of {node}' },
  earlier: { id: 'strategies.earlier', defaultMessage: 'Try {node} earlier' },
  removeEntry: { id: 'strategies.removeEntry', defaultMessage: 'Take {node} out of {role}' },
  noNodes: { id: 'strategies.noNodes', defaultMessage: 'There are no nodes yet. Make one on the Nodes tab first.' },
  addNode: { id: 'strategies.addNode', defaultMessage: 'Add a node' },
  addNodeOnlyOne: {
    id: 'strategies.addNodeOnlyOne',
    defaultMessage: 'Only one node exists — make another under Nodes to add it here',
  },
  addNodeAllIn: { id: 'strategies.addNodeAllIn', defaultMessage: 'Every node you have is already in this list' },
  useSameAs: { id: 'strategies.useSameAs', defaultMessage: 'Same as {role} instead' },
})

export const ruleMessages = defineMessages({
  roleField: { id: 'strategies.roleField', defaultMessage: '{role}: {field}' },
  colWhen: { id: 'strategies.colWhen', defaultMessage: 'When to use the next' },
  whenFailover: { id: 'strategies.whenFailover', defaultMessage: 'can’t run' },
  whenOverflow: { id: 'strategies.whenOverflow', defaultMessage: 'busy' },
  whenShare: { id: 'strategies.whenShare', defaultMessage: 'share' },
  colIfNotLoaded: { id: 'strategies.colIfNotLoaded', defaultMessage: 'If not loaded' },
  loadWait: { id: 'strategies.loadWait', defaultMessage: 'Load it and wait' },
  useNext: { id: 'strategies.useNext', defaultMessage: 'Use the next meanwhile' },
  colIfServingOther: { id: 'strategies.colIfServingOther', defaultMessage: 'If its Mac is serving another node' },
  servingOtherUseNext: { id: 'strategies.servingOtherUseNext', defaultMessage: 'Use the next node' },
  servingOtherWait: { id: 'strategies.servingOtherWait', defaultMessage: 'Wait' },
  servingOtherTakeOver: { id: 'strategies.servingOtherTakeOver', defaultMessage: 'Take it over' },
  servingOtherNeedsNext: {
    id: 'strategies.servingOtherNeedsNext',
    defaultMessage: 'Add a second node to use the next one.',
  },
  servingOtherUseNextSays: {
    id: 'strategies.servingOtherUseNextSays',
    defaultMessage:
      'While its Mac answers another chat, or keeps another chat’s node between its messages, the next node takes the turn. Nothing is stopped.',
  },
  servingOtherWaitSays: {
    id: 'strategies.servingOtherWaitSays',
    defaultMessage:
      'The turn waits until the other chats are done with their node — their replies end, and each chat is closed or moves to another node — then this one loads.',
  },
  servingOtherTakeOverSays: {
    id: 'strategies.servingOtherTakeOverSays',
    defaultMessage:
      'This one loads as soon as the other node’s running replies end. A chat resting between messages loses its node.',
  },
})

export const rolePurposeTexts = defineMessages({
  chat: { id: 'strategies.whatChat', defaultMessage: 'Your turns in a chat: answers, edits, tool calls' },
  planning: {
    id: 'strategies.whatPlanning',
    defaultMessage: 'Reading the request, asking questions, researching and writing the plan',
  },
  build: { id: 'strategies.whatBuild', defaultMessage: 'Writing the code for each task' },
  testing: {
    id: 'strategies.whatTesting',
    defaultMessage: 'Running and checking the result, and fixing what the check finds',
  },
  frontend: {
    id: 'strategies.whatFrontend',
    defaultMessage: 'Build tasks that write the user interface (pages, components, styles)',
  },
  backend: {
    id: 'strategies.whatBackend',
    defaultMessage: 'Build tasks that write the server side (APIs, services, data)',
  },
})
