import { defineMessages } from '../../../i18n/define-messages.ts'

export const diagnosticsModalMessages = defineMessages({
  reportProblem: { id: 'diagnosticsModal.reportProblem', defaultMessage: 'Report a problem' },
})

export const reportProblemMessages = defineMessages({
  goesTo: { id: 'reportProblem.goesTo', defaultMessage: 'Your report goes to {email}.' },
  close: { id: 'reportProblem.close', defaultMessage: 'Close' },
  whatWentWrong: { id: 'reportProblem.whatWentWrong', defaultMessage: 'What went wrong?' },
  whatWentWrongHint: {
    id: 'reportProblem.whatWentWrongHint',
    defaultMessage: 'What you were doing, what you expected, and what happened instead.',
  },
  email: { id: 'reportProblem.email', defaultMessage: 'Your email' },
  emailHint: {
    id: 'reportProblem.emailHint',
    defaultMessage: 'Quorvane replies to this address. Needed to send from here; optional for your mail app.',
  },
  attach: { id: 'reportProblem.attach', defaultMessage: 'Attach system details' },
  attachHint: {
    id: 'reportProblem.attachHint',
    defaultMessage:
      'App and engine versions, OS, provider, model and extension names. Never your chats, logs, settings or keys.',
  },
  previewTitle: { id: 'reportProblem.previewTitle', defaultMessage: 'Exactly what will be attached:' },
  previewLoading: { id: 'reportProblem.previewLoading', defaultMessage: 'Reading system details…' },
  previewFailed: {
    id: 'reportProblem.previewFailed',
    defaultMessage: 'Could not read system details ({error}). Nothing will be attached.',
  },
  descriptionShort: {
    id: 'reportProblem.descriptionShort',
    defaultMessage: 'Describe the problem in at least {min} characters.',
  },
  descriptionLong: {
    id: 'reportProblem.descriptionLong',
    defaultMessage: 'That is over {max} characters. Please shorten it.',
  },
  emailMissing: {
    id: 'reportProblem.emailMissing',
    defaultMessage: 'Add your email so Quorvane can reply, or send it from your mail app.',
  },
  emailInvalid: { id: 'reportProblem.emailInvalid', defaultMessage: 'That email address does not look right.' },
  sendFailed: {
    id: 'reportProblem.sendFailed',
    defaultMessage:
      'It did not go through: {reason}. Your report is still here. Try again, or send it from your mail app.',
  },
  notSent: { id: 'reportProblem.notSent', defaultMessage: 'Your problem report wasn’t sent' },
  mailFailed: { id: 'reportProblem.mailFailed', defaultMessage: 'Could not open your mail app: {reason}.' },
  send: { id: 'reportProblem.send', defaultMessage: 'Send' },
  useMailApp: { id: 'reportProblem.useMailApp', defaultMessage: 'Use my mail app' },
  joinDiscord: { id: 'reportProblem.joinDiscord', defaultMessage: 'Join the Quorvane Discord' },
  sentTitle: { id: 'reportProblem.sentTitle', defaultMessage: 'Report sent' },
  mailedTitle: { id: 'reportProblem.mailedTitle', defaultMessage: 'Opened in your mail app' },
  mailedBody: {
    id: 'reportProblem.mailedBody',
    defaultMessage: 'Your report is ready in a new email to {email}. It is not sent until you send it from there.',
  },
  done: { id: 'reportProblem.done', defaultMessage: 'Done' },
  sentBody: {
    id: 'reportProblem.sentBody',
    defaultMessage:
      'Quorvane has your report and will reply to {email}. The Quorvane website also emails you a receipt.',
  },
})
