import { defineMessages } from 'react-intl'

export const rulesMessages = {
  ...defineMessages({
    title: { id: 'supervisor.rules.title', defaultMessage: 'Rules' },
    subtitle: {
      id: 'supervisor.rules.subtitle',
      defaultMessage: 'Anyone may propose a rule. Only your click here makes one active.',
    },
    refresh: { id: 'supervisor.rules.refresh', defaultMessage: 'Refresh' },
    newRule: { id: 'supervisor.rules.newRule', defaultMessage: 'New rule' },
    newRuleHint: { id: 'supervisor.rules.newRuleHint', defaultMessage: 'Write it the way you would say it.' },
    propose: { id: 'supervisor.rules.propose', defaultMessage: 'Draft it' },
    empty: { id: 'supervisor.rules.empty', defaultMessage: 'No rules yet' },
    emptyBody: { id: 'supervisor.rules.emptyBody', defaultMessage: 'Write one above, or save one a session proposed.' },
    scopePermanent: { id: 'supervisor.rules.scopePermanent', defaultMessage: 'Permanent' },
    unproven: { id: 'supervisor.rules.unproven', defaultMessage: 'Never fired, unproven' },
    save: { id: 'supervisor.rules.save', defaultMessage: 'Save rule' },
    stillHolds: { id: 'supervisor.rules.stillHolds', defaultMessage: 'Still holds' },
    ended: { id: 'supervisor.rules.ended', defaultMessage: 'It ended' },
    revokeWhy: { id: 'supervisor.rules.revokeWhy', defaultMessage: 'Why revoke it?' },
    revoke: { id: 'supervisor.rules.revoke', defaultMessage: 'Revoke' },
    saveTitle: { id: 'supervisor.rules.saveTitle', defaultMessage: 'Save this rule' },
    scopeAsk: { id: 'supervisor.rules.scopeAsk', defaultMessage: 'Permanent, or temporary until when?' },
    permanent: { id: 'supervisor.rules.permanent', defaultMessage: 'Permanent' },
    until: { id: 'supervisor.rules.until', defaultMessage: 'Until a date' },
    while: { id: 'supervisor.rules.while', defaultMessage: 'While something holds' },
    untilLabel: { id: 'supervisor.rules.untilLabel', defaultMessage: 'Ends at' },
    whileLabel: { id: 'supervisor.rules.whileLabel', defaultMessage: 'Holds while' },
    confirmByLabel: { id: 'supervisor.rules.confirmByLabel', defaultMessage: 'Ask me again on' },
    overlapsTitle: { id: 'supervisor.rules.overlapsTitle', defaultMessage: 'Close to rules you already have' },
    overlapsAsk: { id: 'supervisor.rules.overlapsAsk', defaultMessage: 'Which one stays?' },
    keepNew: { id: 'supervisor.rules.keepNew', defaultMessage: 'Keep this new one' },
    examples: { id: 'supervisor.rules.examples', defaultMessage: 'Its two examples, run at save' },
    shouldBlock: { id: 'supervisor.rules.shouldBlock', defaultMessage: 'Should block' },
    shouldAllow: { id: 'supervisor.rules.shouldAllow', defaultMessage: 'Should allow' },
    noExamples: {
      id: 'supervisor.rules.noExamples',
      defaultMessage: 'This rule has no examples, so it is read by the model only.',
    },
    needDate: { id: 'supervisor.rules.needDate', defaultMessage: 'Pick when it ends.' },
    needCondition: {
      id: 'supervisor.rules.needCondition',
      defaultMessage: 'Say what it holds while, and when to ask you.',
    },
    needOverlap: { id: 'supervisor.rules.needOverlap', defaultMessage: 'Say which rule stays.' },
    cancel: { id: 'supervisor.rules.cancel', defaultMessage: 'Cancel' },
    'state.proposed': { id: 'supervisor.rules.state.proposed', defaultMessage: 'Proposed' },
    'state.active': { id: 'supervisor.rules.state.active', defaultMessage: 'Active' },
    'state.expired': { id: 'supervisor.rules.state.expired', defaultMessage: 'Expired' },
    'state.revoked': { id: 'supervisor.rules.state.revoked', defaultMessage: 'Revoked' },
  }),
  ...defineMessages<{
    failed: { error: string }
    scopeUntil: { when: string }
    scopeWhile: { condition: string; when: string }
    applies: { where: string }
    fired: { n: number }
    writtenBy: { who: string }
    ruleId: { id: string }
    confirmDue: { condition: string }
    overlapScore: { pct: number }
    keepOld: { id: string }
  }>({
    failed: { id: 'supervisor.rules.failed', defaultMessage: 'The engine refused: {error}' },
    scopeUntil: { id: 'supervisor.rules.scopeUntil', defaultMessage: 'Until {when}' },
    scopeWhile: { id: 'supervisor.rules.scopeWhile', defaultMessage: 'While {condition}, ask on {when}' },
    applies: { id: 'supervisor.rules.applies', defaultMessage: 'Applies: {where}' },
    fired: { id: 'supervisor.rules.fired', defaultMessage: 'Fired {n} times' },
    writtenBy: { id: 'supervisor.rules.writtenBy', defaultMessage: 'Written by {who}' },
    ruleId: { id: 'supervisor.rules.ruleId', defaultMessage: 'Rule {id}' },
    confirmDue: { id: 'supervisor.rules.confirmDue', defaultMessage: 'Does “{condition}” still hold?' },
    overlapScore: { id: 'supervisor.rules.overlapScore', defaultMessage: '{pct}% the same words' },
    keepOld: { id: 'supervisor.rules.keepOld', defaultMessage: 'Keep {id}' },
  }),
}
