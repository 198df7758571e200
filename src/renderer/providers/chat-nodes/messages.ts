import { defineMessages } from '../../../i18n/define-messages.ts'

export const nodesChipMenuMessages = defineMessages({
  title: { id: 'nodesChipMenu.title', defaultMessage: 'Run this chat on' },
  strategies: { id: 'nodesChipMenu.strategies', defaultMessage: 'Strategies' },
  nodes: { id: 'nodesChipMenu.nodes', defaultMessage: 'Nodes' },
  chatOn: { id: 'nodesChipMenu.chatOn', defaultMessage: 'Chat → {node}' },
  chatOnNone: { id: 'nodesChipMenu.chatOnNone', defaultMessage: 'Chat → no node set' },
  startsIn: { id: 'nodesChipMenu.startsIn', defaultMessage: 'starts in about {duration}' },
  manageNodes: { id: 'nodesChipMenu.manageNodes', defaultMessage: 'Manage nodes…' },
  engine: { id: 'nodesChipMenu.engine', defaultMessage: 'Quorvane MLX engine…' },
  otherModels: { id: 'nodesChipMenu.otherModels', defaultMessage: 'Other models and providers…' },
  otherModelsHint: { id: 'nodesChipMenu.otherModelsHint', defaultMessage: 'Cloud models and your endpoints' },
  chatNodes: { id: 'nodesChipMenu.chatNodes', defaultMessage: 'This chat’s nodes' },
  answers: { id: 'nodesChipMenu.answers', defaultMessage: 'answers' },
  takeOut: { id: 'nodesChipMenu.takeOut', defaultMessage: 'Take {node} out of this chat' },
  setLine: { id: 'nodesChipMenu.setLine', defaultMessage: 'Delegates share these nodes. The chat answers on {lead}.' },
  oneLine: { id: 'nodesChipMenu.oneLine', defaultMessage: 'The chat and its delegates run on {lead}.' },
  strategyLine: {
    id: 'nodesChipMenu.strategyLine',
    defaultMessage:
      'On {strategy}: the chat answers on {lead}. Adding a node gives this chat its own nodes; {strategy} stays as it is.',
  },
  noneLine: {
    id: 'nodesChipMenu.noneLine',
    defaultMessage: 'No node answers this chat by name. The first node you add answers it.',
  },
  answerOnNext: { id: 'nodesChipMenu.answerOnNext', defaultMessage: 'If {lead} can’t run, answer on the next node' },
  answerOnNextWhy: {
    id: 'nodesChipMenu.answerOnNextWhy',
    defaultMessage: 'Off: when {lead} can’t run, the turn ends and says why.',
  },
  addNode: { id: 'nodesChipMenu.addNode', defaultMessage: 'Add a node to this chat…' },
  saveAsStrategy: { id: 'nodesChipMenu.saveAsStrategy', defaultMessage: 'Save as a strategy…' },
})

export const chatNodesMessages = defineMessages({
  addTitle: { id: 'chatNodes.addTitle', defaultMessage: 'Add a node to this chat' },
  close: { id: 'chatNodes.close', defaultMessage: 'Close' },
  addContextSet: {
    id: 'chatNodes.addContextSet',
    defaultMessage: '{lead} answers this chat. Its delegates share every node you add.',
  },
  addContextStrategy: {
    id: 'chatNodes.addContextStrategy',
    defaultMessage: 'Adds to this chat only; {strategy} stays as it is. {lead} keeps answering this chat.',
  },
  addContextNone: { id: 'chatNodes.addContextNone', defaultMessage: 'The first node you add answers this chat.' },
  add: { id: 'chatNodes.add', defaultMessage: 'Add' },
  addNamed: { id: 'chatNodes.addNamed', defaultMessage: 'Add {node} to this chat' },
  refused: { id: 'chatNodes.refused', defaultMessage: 'Not added' },
  reading: { id: 'chatNodes.reading', defaultMessage: 'Reading your nodes…' },
  readFailed: { id: 'chatNodes.readFailed', defaultMessage: 'Your nodes could not be read: {error}' },
  noOthers: { id: 'chatNodes.noOthers', defaultMessage: 'Every node you have already runs this chat.' },
  lineServing: { id: 'chatNodes.lineServing', defaultMessage: 'Serving' },
  lineStartsIn: {
    id: 'chatNodes.lineStartsIn',
    defaultMessage: 'Not loaded · starts in about {duration} · median of {count, plural, one {# load} other {# loads}}',
  },
  lineFirstStart: { id: 'chatNodes.lineFirstStart', defaultMessage: 'First start not measured yet' },
  lineLoading: { id: 'chatNodes.lineLoading', defaultMessage: 'Loading · {phase}' },
  lineWaiting: { id: 'chatNodes.lineWaiting', defaultMessage: 'Waiting to load · {words}' },
  lineStopsOtherChat: {
    id: 'chatNodes.lineStopsOtherChat',
    defaultMessage: '{mac} is answering chat “{chat}” on {node}. Adding it stops that after its answer',
  },
  notSameMac: {
    id: 'chatNodes.notSameMac',
    defaultMessage: 'Runs on {mac}, where {lead} answers this chat. A Mac runs one model at a time for Vesk',
  },
  notLeadSplit: {
    id: 'chatNodes.notLeadSplit',
    defaultMessage: '{lead} runs across both Macs, so no Mac is free for another model',
  },
  notBeforeC3: {
    id: 'chatNodes.notBeforeC3',
    defaultMessage: 'Can’t run beside {lead} yet: your Macs serve Vesk one model at a time',
  },
  thisMacStart: { id: 'chatNodes.thisMacStart', defaultMessage: 'This Mac' },
  thisMacMid: { id: 'chatNodes.thisMacMid', defaultMessage: 'this Mac' },
  saveTitle: { id: 'chatNodes.saveTitle', defaultMessage: 'Save this chat’s nodes as a strategy' },
  saveBody: {
    id: 'chatNodes.saveBody',
    defaultMessage:
      'This chat keeps running on it. It is listed under Strategies, where new chats and swarm builds can use it too.',
  },
  saveName: { id: 'chatNodes.saveName', defaultMessage: 'Name' },
  save: { id: 'chatNodes.save', defaultMessage: 'Save as a strategy' },
  cancel: { id: 'chatNodes.cancel', defaultMessage: 'Cancel' },
  notSaved: { id: 'chatNodes.notSaved', defaultMessage: 'Not saved' },
  saveFailed: { id: 'chatNodes.saveFailed', defaultMessage: 'The strategy could not be saved' },
  saveEmptyName: { id: 'chatNodes.saveEmptyName', defaultMessage: 'Give it a name to save it' },
})
