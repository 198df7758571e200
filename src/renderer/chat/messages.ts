import { defineMessages } from '../../i18n/define-messages.ts'

export const baseChatMessages = defineMessages({
  failedToLoadSession: { id: 'baseChat.failedToLoadSession', defaultMessage: 'Failed to Load Session' },
  goHome: { id: 'baseChat.goHome', defaultMessage: 'Go home' },
  promptFailed: { id: 'baseChat.promptFailed', defaultMessage: 'That message did not go through' },
  promptFailedHint: {
    id: 'baseChat.promptFailedHint',
    defaultMessage: 'Your conversation is safe. Send again to retry.',
  },
  unheardTurn: { id: 'baseChat.unheardTurn', defaultMessage: 'Connection to the engine lost' },
  unheardTurnHint: {
    id: 'baseChat.unheardTurnHint',
    defaultMessage: 'The answer may still be in progress. It will appear here once the connection is back.',
  },
  dismiss: { id: 'baseChat.dismiss', defaultMessage: 'Dismiss' },
  brandTitle: { id: 'baseChat.brandTitle', defaultMessage: 'Vesk by Quorvane — visit our web site' },
  jumpToLatest: { id: 'baseChat.jumpToLatest', defaultMessage: 'Jump to latest' },
  workspace: { id: 'baseChat.workspace', defaultMessage: 'Active swarm workspace' },
  conversation: { id: 'baseChat.conversation', defaultMessage: 'Conversation' },
  run: { id: 'baseChat.run', defaultMessage: 'Run' },
  runWaits: { id: 'baseChat.runWaits', defaultMessage: 'Waiting for you' },
  audio: { id: 'baseChat.audio', defaultMessage: 'Audio' },
  audioClip: { id: 'baseChat.audioClip', defaultMessage: 'Audio clip' },
  video: { id: 'baseChat.video', defaultMessage: 'Video' },
  videoClip: { id: 'baseChat.videoClip', defaultMessage: 'Video clip' },
  play: { id: 'baseChat.play', defaultMessage: 'Play' },
  pause: { id: 'baseChat.pause', defaultMessage: 'Pause' },
})

export const turnFinishedMessages = defineMessages({
  title: { id: 'chat.notification.taskComplete.title', defaultMessage: 'Vesk finished the task.' },
  body: {
    id: 'chat.notification.taskComplete.body',
    defaultMessage: 'Click here to bring Vesk back into focus.',
  },
})
