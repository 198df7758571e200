import { defineMessages } from '../../../../i18n/define-messages.ts'

export const wiredMessages = defineMessages({
  title: { id: 'mlxDistWired.title', defaultMessage: 'GPU wired limits' },
  intro: {
    id: 'mlxDistWired.intro',
    defaultMessage:
      'A node’s budget is the smaller of its free memory and its GPU ceiling, which macOS sets from the wired limit. Where the ceiling binds, the preflight planned the split again with a raised limit.',
  },
  limitDefault: {
    id: 'mlxDistWired.limitDefault',
    defaultMessage: 'wired limit 0 (macOS default) · GPU ceiling {ceiling} GB',
  },
  limitRaised: { id: 'mlxDistWired.limitRaised', defaultMessage: 'wired limit {mb} MB · GPU ceiling {ceiling} GB' },
  limitUnread: { id: 'mlxDistWired.limitUnread', defaultMessage: 'wired limit not read' },
  binds: { id: 'mlxDistWired.binds', defaultMessage: 'Ceiling binds' },
  buys: { id: 'mlxDistWired.buys', defaultMessage: 'Raise to {mb} MB on {mac}: {layers}max context {now} → ~{then}' },
  buysLayers: {
    id: 'mlxDistWired.buysLayers',
    defaultMessage: '{count, plural, one {+# layer moves} other {+# layers move}} to {mac} → ',
  },
  buysNothing: {
    id: 'mlxDistWired.buysNothing',
    defaultMessage:
      'Raising {mac} to {mb} MB buys nothing here: the planner still fits max context {now} (another limit binds).',
  },
  keeps: { id: 'mlxDistWired.keeps', defaultMessage: 'macOS and other apps on {mac} keep {keep} GB' },
  beyond: {
    id: 'mlxDistWired.beyond',
    defaultMessage:
      'That is the most the reserve allows, above the suggestion from what {mac} uses now: expect memory pressure there.',
  },
  raise: { id: 'mlxDistWired.raise', defaultMessage: 'Raise on {mac}' },
  keepAfterRestart: { id: 'mlxDistWired.keepAfterRestart', defaultMessage: 'Keep after restart' },
  waiting: {
    id: 'mlxDistWired.waiting',
    defaultMessage:
      'The administrator prompt is up on {mac}: whoever is at it approves or cancels. It takes effect at the split’s next start.',
  },
  done: { id: 'mlxDistWired.done', defaultMessage: 'Raised' },
  doneText: {
    id: 'mlxDistWired.doneText',
    defaultMessage: '{mac} reads {mb} MB now. Run the preflight again to plan with it.',
  },
  failed: { id: 'mlxDistWired.failed', defaultMessage: 'Not changed' },
  noApp: {
    id: 'mlxDistWired.noApp',
    defaultMessage:
      '{mac} is reached over ssh, not through a Vesk app, so nobody there can be asked from here. Run this in Terminal on {mac}:',
  },
  fallback: {
    id: 'mlxDistWired.fallback',
    defaultMessage: 'If no Vesk app is running on {mac}, or nobody there can approve, run this in Terminal on {mac}:',
  },
})
