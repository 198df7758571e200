import { defineMessages } from '../../../i18n/define-messages.ts'

export const nodesPageMessages = defineMessages({
  title: { id: 'nodes.title', defaultMessage: 'Nodes' },
  subtitle: {
    id: 'nodes.subtitle',
    defaultMessage:
      'A node is a model you can hand work to, on your Macs or in the cloud. Chats start on a node or a strategy; swarm builds use a strategy or your swarm pool.',
  },
  sections: { id: 'nodes.sections', defaultMessage: 'Nodes sections' },
  tabNodes: { id: 'nodes.tabNodes', defaultMessage: 'Nodes' },
  tabStrategies: { id: 'nodes.tabStrategies', defaultMessage: 'Strategies' },
  poolSection: {
    id: 'nodes.poolSection',
    defaultMessage: 'Your swarm pool · swarm builds and chats on Any node (Auto) run on these',
  },
  poolSectionStrategy: {
    id: 'nodes.poolSectionStrategy',
    defaultMessage: 'Your swarm pool · chats on Any node (Auto) run on these; swarm builds use {strategy} now',
  },
})

export const nodesMessages = defineMessages({
  actionFailed: { id: 'nodes.actionFailed', defaultMessage: 'The action failed' },
})
