import { defineMessages } from '../../../../i18n/define-messages.ts'

export const memoryProposalMessages = defineMessages({
  saveMemory: { id: 'memoryProposal.saveMemory', defaultMessage: 'Save this as a memory?' },
  saveKnowledge: { id: 'memoryProposal.saveKnowledge', defaultMessage: 'Save this as a knowledge piece?' },
  positive: { id: 'memoryProposal.positive', defaultMessage: 'Positive' },
  negative: { id: 'memoryProposal.negative', defaultMessage: 'Negative' },
  why: { id: 'memoryProposal.why', defaultMessage: 'Why: {why}' },
  sources: { id: 'memoryProposal.sources', defaultMessage: 'Sources: {sources}' },
  save: { id: 'memoryProposal.save', defaultMessage: 'Save' },
  no: { id: 'memoryProposal.no', defaultMessage: 'No' },
  edit: { id: 'memoryProposal.edit', defaultMessage: 'Edit' },
  expired: { id: 'memoryProposal.expired', defaultMessage: 'Expired — not saved' },
  cut: {
    id: 'memoryProposal.cut',
    defaultMessage:
      'Cut off at {max} characters when it was filed, so it cannot be saved as it is. Ask again for the whole piece.',
  },
  dismiss: { id: 'memoryProposal.dismiss', defaultMessage: 'Dismiss' },
  scope: { id: 'memoryProposal.scope', defaultMessage: '{category} · {scope}' },
  scopeGlobal: { id: 'memoryProposal.scopeGlobal', defaultMessage: 'global' },
  scopeLocal: { id: 'memoryProposal.scopeLocal', defaultMessage: 'this project' },
  fromProject: { id: 'memoryProposal.fromProject', defaultMessage: 'From a chat in this project · {when}' },
})
