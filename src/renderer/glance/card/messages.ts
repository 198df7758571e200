import { defineMessages } from '../../../i18n/define-messages.ts'

export const glanceMessages = defineMessages({
  waiting: { id: 'engineGlance.waiting', defaultMessage: '{count} waiting' },
  inflight: {
    id: 'engineGlance.inflight',
    defaultMessage: '{count, plural, one {# request in flight} other {# requests in flight}}',
  },
  chat: { id: 'engineGlance.chat', defaultMessage: 'Chat · {name}' },
  openChat: { id: 'engineGlance.openChat', defaultMessage: 'Open the chat it serves — {name}' },
  others: {
    id: 'engineGlance.others',
    defaultMessage: '{count, plural, one {+# other client} other {+# other clients}}',
  },
  sessionsRunning: {
    id: 'engineGlance.sessionsRunning',
    defaultMessage: '{count, plural, one {# session running} other {# sessions running}}',
  },
  openEngine: { id: 'engineGlance.openEngine', defaultMessage: 'Open the Engine' },
  groupLabel: { id: 'engineGlance.groupLabel', defaultMessage: 'Engine: {stage}' },
  more: { id: 'engineGlance.more', defaultMessage: 'Show rates and memory' },
  less: { id: 'engineGlance.less', defaultMessage: 'Hide rates and memory' },
  moreWithCache: {
    id: 'engineGlance.moreWithCache',
    defaultMessage: 'Show why this prompt reads fast, rates and memory',
  },
  lessWithCache: {
    id: 'engineGlance.lessWithCache',
    defaultMessage: 'Hide why this prompt reads fast, rates and memory',
  },
  collapse: { id: 'engineGlance.collapse', defaultMessage: 'Shrink to a pill' },
  expand: { id: 'engineGlance.expand', defaultMessage: 'Show the whole card' },
  closeUntilNew: {
    id: 'engineGlance.closeUntilNew',
    defaultMessage: 'Close the floating window until something new starts',
  },
  hintCloseUntilNew: {
    id: 'engineGlance.hintCloseUntilNew',
    defaultMessage: 'Close it here — it comes back when something new starts',
  },
  hintDismiss: { id: 'engineGlance.hintDismiss', defaultMessage: 'Got it' },
  dismissFailure: {
    id: 'engineGlance.dismissFailure',
    defaultMessage: 'Dismiss this failure — it comes back only if the engine fails again',
  },
  hide: {
    id: 'engineGlance.hide',
    defaultMessage: 'Hide this card — bring it back from the foot of the sidebar or Settings › App',
  },
  side: { id: 'engineGlance.side', defaultMessage: 'Beside it: {work}' },
  forming: {
    id: 'engineGlance.forming',
    defaultMessage: 'What it’s writing · {count, plural, one {# tool call} other {# tool calls}}',
  },
  formingClose: { id: 'engineGlance.formingClose', defaultMessage: 'Hide what it’s writing' },
  writeRange: { id: 'engineGlance.writeRange', defaultMessage: 'Writing {low}–{high} tok/s, middle half of runs' },
  readRange: { id: 'engineGlance.readRange', defaultMessage: 'Reading {low}–{high} tok/s, middle half of prompts' },
  nodePeak: { id: 'engineGlance.nodePeak', defaultMessage: 'peak {peak} of {budget} GB' },
  nodePeakOnly: { id: 'engineGlance.nodePeakOnly', defaultMessage: 'peak {peak} GB' },
  nodeNoPeak: { id: 'engineGlance.nodeNoPeak', defaultMessage: 'no peak yet' },
  nodeBar: { id: 'engineGlance.nodeBar', defaultMessage: 'Memory on {node} against its budget' },
  progressRead: { id: 'engineGlance.progressRead', defaultMessage: 'Prompt read so far' },
  progressLoad: { id: 'engineGlance.progressLoad', defaultMessage: 'Weights loaded so far' },
  openQuestion: { id: 'engineGlance.openQuestion', defaultMessage: 'Open {name} — it asked: {question}' },
})

export const servedByMessages = defineMessages({
  glanceNode: { id: 'nodes.glanceNode', defaultMessage: 'Node · {name}' },
  glanceOpenNode: { id: 'nodes.glanceOpenNode', defaultMessage: 'Open {name} on the Nodes page' },
  glanceNodeUnknown: { id: 'nodes.glanceNodeUnknown', defaultMessage: 'Which node serves is not known: {error}' },
})

export const formingMessages = defineMessages({
  callsHeading: {
    id: 'formingPanel.callsHeading',
    defaultMessage: '{count, plural, one {# tool call forming} other {# tool calls forming}}',
  },
  received: {
    id: 'formingPanel.received',
    defaultMessage:
      'Received so far: {arguments} chars of arguments{reasoning, select, none {} other {, {reasoning} chars of reasoning}}',
  },
  callChars: { id: 'formingPanel.callChars', defaultMessage: '{chars} chars' },
  textHeading: {
    id: 'formingPanel.textHeading',
    defaultMessage: 'Text written beside the calls ({chars} chars) — not part of the answer',
  },
  repeatsOfOne: {
    id: 'formingPanel.repeatsOfOne',
    defaultMessage:
      '{count, plural, one {# of them is identical to an earlier {tool} call} other {# of them are identical to an earlier {tool} call}}',
  },
  repeatsOfMany: {
    id: 'formingPanel.repeatsOfMany',
    defaultMessage:
      '{count, plural, one {# of them is identical to an earlier call} other {# of them are identical to earlier calls}}',
  },
})
