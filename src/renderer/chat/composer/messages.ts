import { defineMessages } from '../../../i18n/define-messages.ts'

export const chatInputMessages = defineMessages({
  dictationError: { id: 'chatInput.dictationError', defaultMessage: 'Dictation Error' },
  removeImage: { id: 'chatInput.removeImage', defaultMessage: 'Remove image' },
  removeFile: { id: 'chatInput.removeFile', defaultMessage: 'Remove file' },
  viewEditRecipe: { id: 'chatInput.viewEditRecipe', defaultMessage: 'View/Edit Recipe' },
  unknownType: { id: 'chatInput.unknownType', defaultMessage: 'Unknown type' },
  contextWindow: { id: 'chatInput.contextWindow', defaultMessage: 'Context window' },
  waitingForImages: { id: 'chatInput.waitingForImages', defaultMessage: 'Waiting for images to save...' },
  processingDroppedFiles: { id: 'chatInput.processingDroppedFiles', defaultMessage: 'Processing dropped files...' },
  recording: { id: 'chatInput.recording', defaultMessage: 'Recording...' },
  transcribing: { id: 'chatInput.transcribing', defaultMessage: 'Transcribing...' },
  restartingSession: { id: 'chatInput.restartingSession', defaultMessage: 'Restarting session...' },
  typeMessage: { id: 'chatInput.typeMessage', defaultMessage: 'Type a message to send' },
  send: { id: 'chatInput.send', defaultMessage: 'Send' },
  waitingForCancellation: {
    id: 'chatInput.waitingForCancellation',
    defaultMessage: 'Waiting for cancellation to finish',
  },
  failedToReadImage: { id: 'chatInput.failedToReadImage', defaultMessage: 'Failed to read image file' },
  placeholder: { id: 'chatInput.placeholder', defaultMessage: 'Ask Vesk to build, fix or explain something' },
  attachFile: { id: 'chatInput.attachFile', defaultMessage: 'Attach file' },
  stop: { id: 'chatInput.stop', defaultMessage: 'Stop' },
  listening: { id: 'chatInput.listening', defaultMessage: 'Listening' },
  transcribingNow: { id: 'chatInput.transcribingNow', defaultMessage: 'Transcribing' },
  dictation: { id: 'chatInput.dictation', defaultMessage: 'Voice dictation' },
  dictationHint: { id: 'chatInput.dictationHint', defaultMessage: 'Voice dictation • Say "submit" to send' },
  dictationMissing: { id: 'chatInput.dictationMissing', defaultMessage: 'Dictation not configured (Settings)' },
})

export const composerLoopMessages = defineMessages({
  placeholderTickRunning: {
    id: 'loops.composer.placeholderTickRunning',
    defaultMessage: 'Tick {n} is running — what you send waits for it. Use Send now to steer it.',
  },
  placeholderTickElsewhere: {
    id: 'loops.composer.placeholderTickElsewhere',
    defaultMessage: 'Tick {n} is finishing in the background — you can send when it ends',
  },
  stopTick: { id: 'loops.composer.stopTick', defaultMessage: 'Stop tick {n} — the loop pauses' },
  replyLabel: { id: 'loops.composer.replyLabel', defaultMessage: 'The loop answered' },
  replyDismiss: { id: 'loops.composer.replyDismiss', defaultMessage: 'Dismiss' },
  failed: { id: 'loops.control.failed', defaultMessage: 'The request failed: {error}' },
})
