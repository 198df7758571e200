import { defineMessages } from '../../../i18n/define-messages.ts'

export const backgroundWorkMessages = defineMessages({
  factCheck: { id: 'backgroundWork.factCheck', defaultMessage: 'Checking the reply' },
  memoryReview: { id: 'backgroundWork.memoryReview', defaultMessage: 'Reviewing for memories' },
  title: { id: 'backgroundWork.title', defaultMessage: 'Naming the chat' },
  toolLabel: { id: 'backgroundWork.toolLabel', defaultMessage: 'Labeling tool calls' },
  compaction: { id: 'backgroundWork.compaction', defaultMessage: 'Compacting the conversation' },
  toolDigest: { id: 'backgroundWork.toolDigest', defaultMessage: 'Summarizing a tool result' },
  permissionCheck: { id: 'backgroundWork.permissionCheck', defaultMessage: 'Checking a tool’s permission' },
  safetyCheck: { id: 'backgroundWork.safetyCheck', defaultMessage: 'Inspecting a tool call' },
  sessionSummary: { id: 'backgroundWork.sessionSummary', defaultMessage: 'Summarizing the conversation' },
  recipe: { id: 'backgroundWork.recipe', defaultMessage: 'Writing a recipe' },
})

export const backgroundWorkShortMessages = defineMessages({
  factCheck: { id: 'backgroundWork.short.factCheck', defaultMessage: 'Checking' },
  memoryReview: { id: 'backgroundWork.short.memoryReview', defaultMessage: 'Reviewing for memories' },
  title: { id: 'backgroundWork.short.title', defaultMessage: 'Naming' },
  toolLabel: { id: 'backgroundWork.short.toolLabel', defaultMessage: 'Labeling' },
  compaction: { id: 'backgroundWork.short.compaction', defaultMessage: 'Compacting' },
  toolDigest: { id: 'backgroundWork.short.toolDigest', defaultMessage: 'Summarizing' },
  permissionCheck: { id: 'backgroundWork.short.permissionCheck', defaultMessage: 'Checking' },
  safetyCheck: { id: 'backgroundWork.short.safetyCheck', defaultMessage: 'Inspecting' },
  sessionSummary: { id: 'backgroundWork.short.sessionSummary', defaultMessage: 'Summarizing' },
  recipe: { id: 'backgroundWork.short.recipe', defaultMessage: 'Writing' },
})

export const backgroundWorkNamedMessages = defineMessages({
  named: { id: 'backgroundWork.named', defaultMessage: '{work} · {name}' },
})

/** Messages about notes from one chat to another. */
export const notesMessages = defineMessages({
  draftBand: { id: 'notes.draft.band', defaultMessage: 'Note to another chat' },
  draftLiveWorking: { id: 'notes.draft.liveWorking', defaultMessage: 'Vesk is working there' },
  draftLiveIdle: { id: 'notes.draft.liveIdle', defaultMessage: 'idle since {time}' },
  draftLiveNotOpen: { id: 'notes.draft.liveNotOpen', defaultMessage: 'not open in any window' },
  draftSteerNow: { id: 'notes.draft.steerNow', defaultMessage: 'Steer it now' },
  draftLeaveThere: { id: 'notes.draft.leaveThere', defaultMessage: 'Leave it there' },
  draftNotThisChat: { id: 'notes.draft.notThisChat', defaultMessage: 'Not this chat' },
  draftCancel: { id: 'notes.draft.cancel', defaultMessage: 'Cancel' },
  draftTextLabel: { id: 'notes.draft.textLabel', defaultMessage: 'The note' },
  draftAmbiguous: { id: 'notes.draft.ambiguous', defaultMessage: 'Several chats match "{query}". Which one?' },
  draftNoMatch: {
    id: 'notes.draft.noMatch',
    defaultMessage: 'No chat matches "{query}". Pick the chat this note is for.',
  },
  draftPickTitle: { id: 'notes.draft.pickTitle', defaultMessage: 'Pick the chat' },
  draftPickFilter: { id: 'notes.draft.pickFilter', defaultMessage: 'Find a chat by its title or folder' },
  draftPickNone: { id: 'notes.draft.pickNone', defaultMessage: 'No chat matches these words.' },
  draftPickLoading: { id: 'notes.draft.pickLoading', defaultMessage: 'Reading your chats…' },
  draftPickBack: { id: 'notes.draft.pickBack', defaultMessage: 'Back' },
  sentWaiting: { id: 'notes.sent.waiting', defaultMessage: 'Note sent to "{name}" · waiting there' },
  sentRead: { id: 'notes.sent.read', defaultMessage: 'Note sent to "{name}" · read in its turn at {time}' },
  sentDismissed: { id: 'notes.sent.dismissed', defaultMessage: 'Note sent to "{name}" · dismissed there' },
  sentGone: { id: 'notes.sent.gone', defaultMessage: 'Note sent to "{name}" · {reason}' },
  sentClose: { id: 'notes.sent.close', defaultMessage: 'Close this line' },
  inboxBand: { id: 'notes.inbox.band', defaultMessage: 'Note from "{name}"' },
  inboxUnread: { id: 'notes.inbox.unread', defaultMessage: 'Sent from your other chat. Vesk has not read it yet.' },
  inboxGiveNow: { id: 'notes.inbox.giveNow', defaultMessage: 'Give it to Vesk now' },
  inboxAddToNext: { id: 'notes.inbox.addToNext', defaultMessage: 'Add to my next message' },
  inboxDismiss: { id: 'notes.inbox.dismiss', defaultMessage: 'Dismiss' },
  inboxSteerThisTurn: { id: 'notes.inbox.steerThisTurn', defaultMessage: 'Steer this turn' },
  inboxAfterThisTurn: { id: 'notes.inbox.afterThisTurn', defaultMessage: 'After this turn' },
  inboxSteering: {
    id: 'notes.inbox.steering',
    defaultMessage: 'Steered into this turn: Vesk reads it between tool calls.',
  },
  inboxWithNextMessage: { id: 'notes.inbox.withNextMessage', defaultMessage: 'Goes with your next message.' },
  inboxAfterTurnWaiting: { id: 'notes.inbox.afterTurnWaiting', defaultMessage: 'Vesk reads it when this turn ends.' },
  failed: { id: 'notes.failed', defaultMessage: 'Could not do that: {error}' },
  unreadable: { id: 'notes.unreadable', defaultMessage: "This chat's notes could not be read: {error}" },
  markerTitle: { id: 'notes.marker.title', defaultMessage: 'Note from "{name}" · {time}' },
  markerShow: { id: 'notes.marker.show', defaultMessage: 'Show note' },
  markerHide: { id: 'notes.marker.hide', defaultMessage: 'Hide note' },
  chip: { id: 'notes.chip', defaultMessage: 'Note' },
  chipLabel: {
    id: 'notes.chipLabel',
    defaultMessage:
      '{count, plural, one {A note from "{from}" is waiting in this chat} other {# notes are waiting in this chat}}',
  },
  waiting: { id: 'notes.waiting', defaultMessage: '{count, plural, one {# note waiting} other {# notes waiting}}' },
  waitingMenu: { id: 'notes.waitingMenu', defaultMessage: 'Notes waiting for you' },
  waitingFrom: { id: 'notes.waitingFrom', defaultMessage: 'from "{from}"' },
})
