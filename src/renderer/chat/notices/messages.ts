import { defineMessages } from '../../../i18n/define-messages.ts'

export const linkDropMessages = defineMessages({
  unnamed: { id: 'linkDropNotice.unnamed', defaultMessage: 'The linked Mac' },
  midAnswer: {
    id: 'linkDropNotice.midAnswer',
    defaultMessage:
      '{cause, select, quit {{mac} quit Vesk mid-answer} restart {{mac} restarted Vesk mid-answer} other {{mac} stopped answering mid-reply}} — the answer above stops there.',
  },
  noAnswer: {
    id: 'linkDropNotice.noAnswer',
    defaultMessage:
      '{cause, select, quit {{mac} quit Vesk} restart {{mac} restarted Vesk} other {{mac} stopped answering}} — this turn got no answer.',
  },
  retry: { id: 'linkDropNotice.retry', defaultMessage: 'Retry' },
  details: { id: 'linkDropNotice.details', defaultMessage: 'Details' },
})

export const providerErrorMessages = defineMessages({
  headline: {
    id: 'providerErrorNotice.headline',
    defaultMessage:
      '{class, select, request {The model’s server refused this request} auth {The provider did not accept Vesk’s credentials} rate_limit {The provider is limiting how often Vesk can ask} server {The model’s server failed while answering} network {Vesk lost the connection to the model} context_length {The conversation is too long for this model} not_implemented {The model does not support this request} endpoint_not_found {The model’s server has no endpoint for this request} execution {Vesk could not send this request} no_answer {The model gave no answer} output_limit {The model reached its limit before it answered} other {The model returned an error}}',
  },
  transient: {
    id: 'providerErrorNotice.transient',
    defaultMessage: 'This can pass on its own — send it again in a moment.',
  },
  permanent: {
    id: 'providerErrorNotice.permanent',
    defaultMessage: 'Sending the same request again will fail the same way until its cause is fixed.',
  },
  retry: { id: 'providerErrorNotice.retry', defaultMessage: 'Retry' },
  details: { id: 'providerErrorNotice.details', defaultMessage: 'Details' },
})

export const noNodeMessages = defineMessages({
  splitTitle: {
    id: 'noNodeNotice.splitTitle',
    defaultMessage:
      '{answer, select, yes {The split across your Macs stopped mid-answer} other {The split across your Macs stopped}}',
  },
  splitSummary: {
    id: 'noNodeNotice.splitSummary',
    defaultMessage:
      '{answer, select, yes {{reason} — the answer above stops there.} other {{reason} — nothing else could take this message.}}',
  },
  splitSummaryCut: {
    id: 'noNodeNotice.splitSummaryCut',
    defaultMessage: '{reason} — the answer was cut before any of it was written.',
  },
  splitBack: {
    id: 'noNodeNotice.splitBack',
    defaultMessage: 'The model is running again — retry to send your message.',
  },
  retry: { id: 'noNodeNotice.retry', defaultMessage: 'Retry' },
  openEngine: { id: 'noNodeNotice.openEngine', defaultMessage: 'Open Engine' },
  details: { id: 'noNodeNotice.details', defaultMessage: 'Details' },
})
