import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const changesRailMessages = defineMessages<{
  title: NoValues
  fileCount: { count: number }
  open: NoValues
  close: NoValues
  editOf: { index: string; count: string }
  showInChat: NoValues
  tabChanges: { count: string }
}>({
  title: { id: 'changes.rail.title', defaultMessage: 'Changes' },
  fileCount: { id: 'changes.rail.fileCount', defaultMessage: '{count, plural, one {# file} other {# files}}' },
  open: { id: 'changes.rail.open', defaultMessage: 'Show the files this chat changed' },
  close: { id: 'changes.rail.close', defaultMessage: 'Close changes' },
  editOf: { id: 'changes.rail.editOf', defaultMessage: 'Change {index} of {count}' },
  showInChat: { id: 'changes.rail.showInChat', defaultMessage: 'Show in chat' },
  tabChanges: { id: 'loops.rail.tabChanges', defaultMessage: 'Changes {count}' },
})

export const contextRailMessages = defineMessages<{
  tab: NoValues
  tabsLabel: NoValues
  close: NoValues
  keptTitle: NoValues
  keptWhy: NoValues
  budget: { tokens: string }
  budgetUnknown: NoValues
  asked: NoValues
  files: NoValues
  failed: NoValues
  notes: NoValues
  ledger: NoValues
  tokens: { tokens: string }
  count: { count: number }
  nothing: NoValues
  leftOut: { count: number }
  cut: { count: number }
  unreadable: { error: string }
  writesTitle: NoValues
  writesWhy: NoValues
  lastCompaction: { before: string; after: string; elapsed: string; when: string }
  lastCompactionNoSize: { elapsed: string; when: string }
  neverCompacted: NoValues
  alwaysTitle: NoValues
  alwaysWhy: NoValues
  scratchpad: NoValues
  noScratchpad: NoValues
  ledgerTail: NoValues
  noLedger: NoValues
  noteTitle: NoValues
  saveNote: NoValues
  pinnedTitle: NoValues
  pinnedWhy: NoValues
  pinPlaceholder: NoValues
  addPin: NoValues
  removePin: { pin: string }
  noPins: NoValues
  lastKeptTitle: NoValues
  lastKeptNone: NoValues
  loadFailed: { error: string }
  loading: NoValues
}>({
  tab: { id: 'contextRail.tab', defaultMessage: 'Context' },
  tabsLabel: { id: 'contextRail.tabsLabel', defaultMessage: 'Loop, changes and context' },
  close: { id: 'contextRail.close', defaultMessage: 'Close context' },
  keptTitle: { id: 'contextRail.keptTitle', defaultMessage: 'Kept word for word by Vesk' },
  keptWhy: {
    id: 'contextRail.keptWhy',
    defaultMessage:
      'A compaction keeps these exactly as they are — built by Vesk from the whole chat, never rewritten by the model.',
  },
  budget: { id: 'contextRail.budget', defaultMessage: 'Kept within {tokens} tokens — a sixteenth of the window' },
  budgetUnknown: { id: 'contextRail.budgetUnknown', defaultMessage: 'The window is unknown, so nothing is cut' },
  asked: { id: 'contextRail.asked', defaultMessage: 'What you asked' },
  files: { id: 'contextRail.files', defaultMessage: 'Files written' },
  failed: { id: 'contextRail.failed', defaultMessage: 'Tool calls that failed' },
  notes: { id: 'contextRail.notes', defaultMessage: 'Your note and pins' },
  ledger: { id: 'contextRail.ledger', defaultMessage: 'Ledger' },
  tokens: { id: 'contextRail.tokens', defaultMessage: '{tokens} tokens' },
  count: { id: 'contextRail.count', defaultMessage: '{count, plural, one {# item} other {# items}}' },
  nothing: { id: 'contextRail.nothing', defaultMessage: 'Nothing yet' },
  leftOut: {
    id: 'contextRail.leftOut',
    defaultMessage: '{count, plural, one {# older one is} other {# older ones are}} not kept here to fit',
  },
  cut: { id: 'contextRail.cut', defaultMessage: '{count, plural, one {# is} other {# are}} cut to their start to fit' },
  unreadable: { id: 'contextRail.unreadable', defaultMessage: 'Could not be read: {error}' },
  writesTitle: { id: 'contextRail.writesTitle', defaultMessage: 'Vesk writes' },
  writesWhy: {
    id: 'contextRail.writesWhy',
    defaultMessage: 'What only the model knows, written at each compaction from the conversation itself:',
  },
  lastCompaction: {
    id: 'contextRail.lastCompaction',
    defaultMessage: 'Last compaction: {before} → {after} tokens · {elapsed} · {when}',
  },
  lastCompactionNoSize: {
    id: 'contextRail.lastCompactionNoSize',
    defaultMessage: 'Last compaction: {elapsed} · {when}',
  },
  neverCompacted: { id: 'contextRail.neverCompacted', defaultMessage: 'This chat has not been compacted yet.' },
  alwaysTitle: { id: 'contextRail.alwaysTitle', defaultMessage: 'Always here' },
  alwaysWhy: { id: 'contextRail.alwaysWhy', defaultMessage: 'In every turn already, compacted or not.' },
  scratchpad: { id: 'contextRail.scratchpad', defaultMessage: 'Scratchpad' },
  noScratchpad: { id: 'contextRail.noScratchpad', defaultMessage: 'The scratchpad is empty.' },
  ledgerTail: { id: 'contextRail.ledgerTail', defaultMessage: 'Newest ledger entries' },
  noLedger: { id: 'contextRail.noLedger', defaultMessage: 'The ledger has no entries.' },
  noteTitle: { id: 'contextRail.noteTitle', defaultMessage: 'Your note' },
  saveNote: { id: 'contextRail.saveNote', defaultMessage: 'Save note' },
  pinnedTitle: { id: 'contextRail.pinnedTitle', defaultMessage: 'Pinned' },
  pinnedWhy: { id: 'contextRail.pinnedWhy', defaultMessage: 'Kept word for word in every compaction of this chat.' },
  pinPlaceholder: { id: 'contextRail.pinPlaceholder', defaultMessage: 'A line that must always survive' },
  addPin: { id: 'contextRail.addPin', defaultMessage: 'Pin' },
  removePin: { id: 'contextRail.removePin', defaultMessage: 'Unpin “{pin}”' },
  noPins: { id: 'contextRail.noPins', defaultMessage: 'Nothing pinned.' },
  lastKeptTitle: { id: 'contextRail.lastKeptTitle', defaultMessage: 'Last compaction kept' },
  lastKeptNone: { id: 'contextRail.lastKeptNone', defaultMessage: 'No compaction has run in this chat.' },
  loadFailed: { id: 'contextRail.loadFailed', defaultMessage: 'Couldn’t read what a compaction would keep: {error}' },
  loading: { id: 'contextRail.loading', defaultMessage: 'Reading this chat…' },
})
