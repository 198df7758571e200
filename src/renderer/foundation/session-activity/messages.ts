import { defineMessages } from '../../../i18n/define-messages.ts'

export const sessionActivityMessages = defineMessages({
  running: { id: 'sessionActivity.running', defaultMessage: 'Running · {elapsed}' },
  runningLabel: { id: 'sessionActivity.runningLabel', defaultMessage: 'A turn is running now, for {elapsed}' },
  needsYou: { id: 'sessionActivity.needsYou', defaultMessage: 'Needs you' },
  failed: { id: 'sessionActivity.failed', defaultMessage: 'Failed' },
  failedLabel: { id: 'sessionActivity.failedLabel', defaultMessage: 'The last turn failed: {reason}' },
  failedLabelBare: { id: 'sessionActivity.failedLabelBare', defaultMessage: 'The last turn failed' },
  needsYouCount: { id: 'sessionActivity.needsYouCount', defaultMessage: 'Needs you · {count}' },
  needsYouLabel: {
    id: 'sessionActivity.needsYouLabel',
    defaultMessage: '{count, plural, one {Waiting for your answer} other {# questions waiting for your answer}}',
  },
  backgroundLabel: {
    id: 'sessionActivity.backgroundLabel',
    defaultMessage: 'Vesk is still working for this chat: {work}',
  },
  looping: { id: 'sessionActivity.looping', defaultMessage: 'Looping' },
  loopNext: { id: 'sessionActivity.loopNext', defaultMessage: 'Next {time}' },
  loopPaused: { id: 'sessionActivity.loopPaused', defaultMessage: 'Paused' },
  loopWaitingYou: { id: 'sessionActivity.loopWaitingYou', defaultMessage: 'Waiting for you' },
  loopUnreadable: { id: 'sessionActivity.loopUnreadable', defaultMessage: 'Loop unreadable' },
  loopLabelNext: {
    id: 'sessionActivity.loopLabelNext',
    defaultMessage: "This chat's loop runs its next tick at {time}",
  },
  loopLabelNextMissing: {
    id: 'sessionActivity.loopLabelNextMissing',
    defaultMessage: "This chat's loop is waiting, but Vesk sent no time for its next tick",
  },
  loopLabelNextUnreadable: {
    id: 'sessionActivity.loopLabelNextUnreadable',
    defaultMessage: "This chat's loop is waiting; its next tick time could not be read: {error}",
  },
  loopLabelRunning: { id: 'sessionActivity.loopLabelRunning', defaultMessage: "This chat's loop is running a tick" },
  loopLabelChecking: {
    id: 'sessionActivity.loopLabelChecking',
    defaultMessage: "This chat's loop is running its check after a tick",
  },
  loopLabelWaitingTurn: {
    id: 'sessionActivity.loopLabelWaitingTurn',
    defaultMessage: "A tick of this chat's loop is due; it starts when the turn before it ends",
  },
  loopLabelWaitingYou: {
    id: 'sessionActivity.loopLabelWaitingYou',
    defaultMessage: "The last tick of this chat's loop didn't say when to come back",
  },
  loopLabelNeedsYou: {
    id: 'sessionActivity.loopLabelNeedsYou',
    defaultMessage: "This chat's loop waits until your answer to its tick has run",
  },
  loopLabelPaused: {
    id: 'sessionActivity.loopLabelPaused',
    defaultMessage: "This chat's loop is paused; open the chat to see why and resume it",
  },
  loopLabelElsewhere: {
    id: 'sessionActivity.loopLabelElsewhere',
    defaultMessage: "This chat's loop runs in another Vesk window",
  },
})

export const activeNowMessages = defineMessages({
  title: { id: 'activeNowSection.title', defaultMessage: 'Active now' },
  unnamed: { id: 'activeNowSection.unnamed', defaultMessage: 'Untitled session' },
  startedAt: { id: 'activeNowSection.startedAt', defaultMessage: 'started {time}' },
  waitingSince: { id: 'activeNowSection.waitingSince', defaultMessage: 'waiting for your answer since {time}' },
  waiting: { id: 'activeNowSection.waiting', defaultMessage: 'waiting for your answer' },
})

export const needsYouCountMessages = defineMessages({
  chats: { id: 'needsYou.count.chats', defaultMessage: '{count, plural, one {# needs you} other {# need you}}' },
  questionsInChats: {
    id: 'needsYou.count.questionsInChats',
    defaultMessage:
      '{questions, plural, one {# question} other {# questions}} in {chats, plural, one {# chat} other {# chats}}',
  },
})
