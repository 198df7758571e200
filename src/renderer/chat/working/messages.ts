import { defineMessages, type MessageTag, type NoMessageValues as NoValues } from 'react-intl'

export const turnWorkingMessages = defineMessages<{
  reading: NoValues
  readOf: { done: string; total: string }
  readSize: { tokens: string; elapsed: string }
  rate: { rate: string }
  left: { left: string }
  progress: NoValues
  waiting: NoValues
  waitingFor: { elapsed: string }
}>({
  reading: { id: 'turnWorking.reading', defaultMessage: 'Reading your prompt' },
  readOf: { id: 'turnWorking.readOf', defaultMessage: '{done} of {total} tokens read' },
  readSize: { id: 'turnWorking.readSize', defaultMessage: '{tokens} prompt tokens, reading for {elapsed}' },
  rate: { id: 'turnWorking.rate', defaultMessage: '{rate} tok/s' },
  left: { id: 'turnWorking.left', defaultMessage: 'about {left} left at this rate' },
  progress: { id: 'turnWorking.progress', defaultMessage: 'Prompt read so far' },
  waiting: { id: 'turnWorking.waiting', defaultMessage: 'Waiting for the model’s first words' },
  waitingFor: { id: 'turnWorking.waitingFor', defaultMessage: 'Waiting for the model’s first words · {elapsed}' },
})

export const unansweredPromptMessages = defineMessages<{
  title: NoValues
  appClosed: NoValues
  failed: NoValues
  failedWithReason: { reason: string }
  resend: NoValues
  midwayAppClosed: NoValues
  midway: NoValues
  continue: NoValues
  continueMessage: NoValues
}>({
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

export const promptReadMessages = defineMessages<{
  split: { total: string; cached: string; fresh: string; c: MessageTag; n: MessageTag }
  cold: { total: string }
  freshOf: { done: string; fresh: string }
  soFar: { elapsed: string }
  why: NoValues
  barText: { cached: string; done: string; fresh: string }
  lostToOtherChat: { evicted: string }
  lostToRoom: { evicted: string }
}>({
  split: {
    id: 'promptRead.split',
    defaultMessage: '{total} tokens · <c>{cached} from cache</c> · <n>{fresh} new</n> — reading the new part',
  },
  cold: { id: 'promptRead.cold', defaultMessage: '{total} tokens · nothing cached — reading all of it' },
  freshOf: { id: 'promptRead.freshOf', defaultMessage: '{done} of {fresh} new read' },
  soFar: { id: 'promptRead.soFar', defaultMessage: '{elapsed} so far' },
  why: {
    id: 'promptRead.why',
    defaultMessage: 'Vesk keeps the start of this conversation in the engine’s memory; only the new part is read again',
  },
  barText: { id: 'promptRead.barText', defaultMessage: '{cached} from cache, {done} of {fresh} new read' },
  lostToOtherChat: {
    id: 'promptRead.lostToOtherChat',
    defaultMessage: 'another chat pushed {evicted} of this conversation out of the engine’s memory',
  },
  lostToRoom: {
    id: 'promptRead.lostToRoom',
    defaultMessage: '{evicted} of it was cached, then pushed out of the engine’s memory',
  },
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
