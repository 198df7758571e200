import { defineMessages } from '../../../i18n/define-messages.ts'

export const turnWorkingMessages = defineMessages({
  reading: { id: 'turnWorking.reading', defaultMessage: 'Reading your prompt' },
  readOf: { id: 'turnWorking.readOf', defaultMessage: '{done} of {total} tokens read' },
  readSize: { id: 'turnWorking.readSize', defaultMessage: '{tokens} prompt tokens, reading for {elapsed}' },
  rate: { id: 'turnWorking.rate', defaultMessage: '{rate} tok/s' },
  left: { id: 'turnWorking.left', defaultMessage: 'about {left} left at this rate' },
  progress: { id: 'turnWorking.progress', defaultMessage: 'Prompt read so far' },
  waiting: { id: 'turnWorking.waiting', defaultMessage: 'Waiting for the model’s first words' },
  waitingFor: { id: 'turnWorking.waitingFor', defaultMessage: 'Waiting for the model’s first words · {elapsed}' },
})

export const unansweredPromptMessages = defineMessages({
  title: { id: 'unansweredPrompt.title', defaultMessage: 'Vesk stopped before answering this' },
  appClosed: {
    id: 'unansweredPrompt.appClosed',
    defaultMessage: 'The turn ended without a reply — the app may have closed while Vesk was working.',
  },
  failed: { id: 'unansweredPrompt.failed', defaultMessage: 'The turn failed before a reply.' },
  failedWithReason: {
    id: 'unansweredPrompt.failedWithReason',
    defaultMessage: 'The turn failed before a reply: {reason}',
  },
  resend: { id: 'unansweredPrompt.resend', defaultMessage: 'Resend' },
  midwayAppClosed: {
    id: 'unansweredPrompt.midwayAppClosed',
    defaultMessage: 'Vesk stopped mid-way — the app closed while it was working',
  },
  midway: { id: 'unansweredPrompt.midway', defaultMessage: 'Vesk stopped mid-way' },
  continue: { id: 'unansweredPrompt.continue', defaultMessage: 'Continue' },
  continueMessage: { id: 'unansweredPrompt.continueMessage', defaultMessage: 'Continue where you left off.' },
})

export const turnElsewhereMessages = defineMessages({
  title: { id: 'turnElsewhere.title', defaultMessage: 'Running in another window' },
  detail: {
    id: 'turnElsewhere.detail',
    defaultMessage:
      'Vesk is answering this chat in another window. Stop ends it there; a message sent now waits until it finishes.',
  },
  show: { id: 'turnElsewhere.show', defaultMessage: 'Show that window' },
  stop: { id: 'turnElsewhere.stop', defaultMessage: 'Stop the turn running in another window' },
  backgroundTitle: { id: 'turnElsewhere.backgroundTitle', defaultMessage: 'Running in the background' },
  backgroundDetail: {
    id: 'turnElsewhere.backgroundDetail',
    defaultMessage:
      'Vesk is answering this chat outside any window — for an agent another chat started, or a linked Mac. Stop ends it; a message sent now waits until it finishes.',
  },
  backgroundStop: {
    id: 'turnElsewhere.backgroundStop',
    defaultMessage: 'Stop the turn Vesk is running in the background',
  },
})
