import { defineMessages } from '../../../i18n/define-messages.ts'

export const compactionMessages = defineMessages({
  noteLabel: { id: 'compaction.noteLabel', defaultMessage: 'Note for the next compaction' },
  notePlaceholder: {
    id: 'compaction.notePlaceholder',
    defaultMessage: 'What must survive — a rule, a number, a decision',
  },
  standing: { id: 'compaction.standing', defaultMessage: 'Use this note for every compaction in this chat' },
  compactNow: { id: 'compaction.compactNow', defaultMessage: 'Compact now' },
  seeWhatItKeeps: { id: 'compaction.seeWhatItKeeps', defaultMessage: 'See what it keeps' },
  noteSaveFailed: { id: 'compaction.noteSaveFailed', defaultMessage: 'Couldn’t save the note: {error}' },
  noteReadFailed: {
    id: 'compaction.noteReadFailed',
    defaultMessage: 'Couldn’t read the note saved for this chat: {error}',
  },
  cancel: { id: 'compaction.cancel', defaultMessage: 'Cancel' },
})

export const compactionCardMessages = defineMessages({
  compacting: { id: 'compaction.card.compacting', defaultMessage: 'Compacting the conversation' },
  reading: { id: 'compaction.card.reading', defaultMessage: 'Reading the conversation' },
  readingTokens: { id: 'compaction.card.readingTokens', defaultMessage: '{tokens} tokens' },
  writing: { id: 'compaction.card.writing', defaultMessage: 'Writing the summary' },
  written: { id: 'compaction.card.written', defaultMessage: '{tokens} tokens written' },
  rate: { id: 'compaction.card.rate', defaultMessage: '{rate} tok/s' },
  part: { id: 'compaction.card.part', defaultMessage: 'part {done} of {total}' },
  parts: { id: 'compaction.card.parts', defaultMessage: 'Parts of the summary' },
  done: { id: 'compaction.card.done', defaultMessage: 'Conversation compacted' },
  beforeAfter: { id: 'compaction.card.beforeAfter', defaultMessage: '{before} → {after} tokens' },
  whatWasKept: { id: 'compaction.card.whatWasKept', defaultMessage: 'What was kept' },
  concern: { id: 'compaction.card.concern', defaultMessage: 'Compacted following your note. Vesk noted: “{concern}”' },
  missing: {
    id: 'compaction.card.missing',
    defaultMessage: 'Vesk didn’t say whether your note was clear — it was followed as written.',
  },
  notSent: {
    id: 'compaction.card.notSent',
    defaultMessage: 'The conversation was too long to send your note with it — Vesk kept your note word for word.',
  },
  noteFollowed: { id: 'compaction.card.noteFollowed', defaultMessage: 'Compacted following your note.' },
  question: { id: 'compaction.card.question', defaultMessage: 'Vesk asks about your note' },
  questionSaid: { id: 'compaction.card.questionSaid', defaultMessage: '“{question}”' },
  yourNote: { id: 'compaction.card.yourNote', defaultMessage: 'Your note: “{note}”' },
  asWritten: { id: 'compaction.card.asWritten', defaultMessage: 'Compact as written' },
  editNote: { id: 'compaction.card.editNote', defaultMessage: 'Edit note' },
  editTitle: { id: 'compaction.card.editTitle', defaultMessage: 'Your note for this compaction' },
  saveAndCompact: { id: 'compaction.card.saveAndCompact', defaultMessage: 'Save and compact' },
  cancel: { id: 'compaction.card.cancel', defaultMessage: 'Cancel' },
  cancelled: { id: 'compaction.card.cancelled', defaultMessage: 'Not compacted — the conversation is as it was.' },
  failed: { id: 'compaction.card.failed', defaultMessage: 'Compaction failed' },
  failedSaid: { id: 'compaction.card.failedSaid', defaultMessage: '{error}. Your conversation is unchanged.' },
  tryAgain: { id: 'compaction.card.tryAgain', defaultMessage: 'Try again' },
  manual: { id: 'compaction.card.manual', defaultMessage: 'You asked' },
  auto: { id: 'compaction.card.auto', defaultMessage: 'Automatic' },
  recovery: { id: 'compaction.card.recovery', defaultMessage: 'The chat was too long' },
})
