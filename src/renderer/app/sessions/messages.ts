import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const sessionsMessages = defineMessages<{
  scopeLabel: NoValues
  scopeLocal: NoValues
  scopeLinked: NoValues
  activeNow: NoValues
  editTitle: NoValues
  editPlaceholder: NoValues
  cancel: NoValues
  save: NoValues
  saving: NoValues
  toastUpdated: NoValues
  toastUpdateFailed: { error: string }
  chatHistory: NoValues
  import: NoValues
  importNostr: NoValues
  importNostrTitle: NoValues
  importNostrDescription: NoValues
  importNostrPlaceholder: NoValues
  importing: NoValues
  chatHistoryDescEmpty: NoValues
  chatHistoryDesc: { shortcut: string }
  searchPlaceholder: NoValues
  errorLoading: NoValues
  errorTryAgain: NoValues
  emptyTitle: NoValues
  emptyDescription: NoValues
  searchNoResults: NoValues
  searchNoResultsDesc: NoValues
  loadingMore: NoValues
  deleteTitle: NoValues
  deleteMessage: { name: string }
  toastDuplicated: { name: string }
  toastDuplicateFailed: { error: string }
  toastDeleted: NoValues
  toastDeletedElsewhere: NoValues
  toastDeletedWhileWriting: NoValues
  toastDeleteFailed: { name: string; error: string }
  toastImported: NoValues
  toastImportFailed: { error: string }
  toastExported: NoValues
  toastExportFailed: { error: string }
  toastShareNostr: NoValues
  toastShareNostrFailed: { error: string }
  toastCopied: NoValues
  actionOpenNewWindow: NoValues
  actionEditName: NoValues
  actionDuplicate: NoValues
  actionDelete: NoValues
  actionExport: NoValues
  actionShareNostr: NoValues
  shareNostrTitle: NoValues
  shareNostrDescription: NoValues
  close: NoValues
}>({
  scopeLabel: { id: 'sessions.scope.label', defaultMessage: 'Sessions on' },
  scopeLocal: { id: 'sessions.scope.local', defaultMessage: 'This Mac' },
  scopeLinked: { id: 'sessions.scope.linked', defaultMessage: 'Linked Macs' },
  activeNow: { id: 'sessions.activeNow', defaultMessage: 'Active now' },
  editTitle: { id: 'sessions.edit.title', defaultMessage: 'Edit Session Description' },
  editPlaceholder: { id: 'sessions.edit.placeholder', defaultMessage: 'Enter session description' },
  cancel: { id: 'sessions.cancel', defaultMessage: 'Cancel' },
  save: { id: 'sessions.save', defaultMessage: 'Save' },
  saving: { id: 'sessions.saving', defaultMessage: 'Saving...' },
  toastUpdated: { id: 'sessions.toast.updated', defaultMessage: 'Session description updated successfully' },
  toastUpdateFailed: {
    id: 'sessions.toast.updateFailed',
    defaultMessage: 'Failed to update session description: {error}',
  },
  chatHistory: { id: 'sessions.chatHistory', defaultMessage: 'Session history' },
  import: { id: 'sessions.import', defaultMessage: 'Import session' },
  importNostr: { id: 'sessions.importNostr', defaultMessage: 'Import link' },
  importNostrTitle: { id: 'sessions.importNostr.title', defaultMessage: 'Import Nostr Session' },
  importNostrDescription: {
    id: 'sessions.importNostr.description',
    defaultMessage: 'Paste a Vesk Nostr share link to fetch, decrypt, and import the session.',
  },
  importNostrPlaceholder: {
    id: 'sessions.importNostr.placeholder',
    defaultMessage: 'quorvane-agent://sessions/nostr?nevent=...&key=...',
  },
  importing: { id: 'sessions.importing', defaultMessage: 'Importing...' },
  chatHistoryDescEmpty: { id: 'sessions.chatHistoryDescEmpty', defaultMessage: 'Your past chats.' },
  chatHistoryDesc: { id: 'sessions.chatHistoryDesc', defaultMessage: 'Your past chats. {shortcut} to search.' },
  searchPlaceholder: { id: 'sessions.searchPlaceholder', defaultMessage: 'Search history...' },
  errorLoading: { id: 'sessions.error.loading', defaultMessage: 'Error Loading Sessions' },
  errorTryAgain: { id: 'sessions.error.tryAgain', defaultMessage: 'Try Again' },
  emptyTitle: { id: 'sessions.empty.title', defaultMessage: 'No sessions yet' },
  emptyDescription: {
    id: 'sessions.empty.description',
    defaultMessage: 'Start a chat from a project in the sidebar and it shows up here.',
  },
  searchNoResults: { id: 'sessions.search.noResults', defaultMessage: 'No matching sessions found' },
  searchNoResultsDesc: { id: 'sessions.search.noResultsDesc', defaultMessage: 'Try adjusting your search terms' },
  loadingMore: { id: 'sessions.loadingMore', defaultMessage: 'Loading more sessions...' },
  deleteTitle: { id: 'sessions.delete.title', defaultMessage: 'Delete Session' },
  deleteMessage: {
    id: 'sessions.delete.message',
    defaultMessage: 'Are you sure you want to delete the session "{name}"? This action cannot be undone.',
  },
  toastDuplicated: { id: 'sessions.toast.duplicated', defaultMessage: 'Session "{name}" duplicated successfully' },
  toastDuplicateFailed: {
    id: 'sessions.toast.duplicateFailed',
    defaultMessage: 'Failed to duplicate session: {error}',
  },
  toastDeleted: { id: 'sessions.toast.deleted', defaultMessage: 'Session deleted successfully' },
  toastDeletedElsewhere: {
    id: 'sessions.toast.deletedElsewhere',
    defaultMessage: 'The chat that was open here was deleted in another window',
  },
  toastDeletedWhileWriting: {
    id: 'sessions.toast.deletedWhileWriting',
    defaultMessage:
      'The chat that was open here was deleted in another window. What you were writing is in the box of your next new chat.',
  },
  toastDeleteFailed: {
    id: 'sessions.toast.deleteFailed',
    defaultMessage: 'Failed to delete session "{name}": {error}',
  },
  toastImported: { id: 'sessions.toast.imported', defaultMessage: 'Session imported successfully' },
  toastImportFailed: { id: 'sessions.toast.importFailed', defaultMessage: 'Failed to import session: {error}' },
  toastExported: { id: 'sessions.toast.exported', defaultMessage: 'Session exported successfully' },
  toastExportFailed: { id: 'sessions.toast.exportFailed', defaultMessage: 'Failed to export session: {error}' },
  toastShareNostr: { id: 'sessions.toast.shareNostr', defaultMessage: 'Encrypted Nostr share link created' },
  toastShareNostrFailed: {
    id: 'sessions.toast.shareNostrFailed',
    defaultMessage: 'Failed to create Nostr share link: {error}',
  },
  toastCopied: { id: 'sessions.toast.copied', defaultMessage: 'Copied to clipboard' },
  actionOpenNewWindow: { id: 'sessions.action.openNewWindow', defaultMessage: 'Open in new window' },
  actionEditName: { id: 'sessions.action.editName', defaultMessage: 'Edit session name' },
  actionDuplicate: { id: 'sessions.action.duplicate', defaultMessage: 'Duplicate session' },
  actionDelete: { id: 'sessions.action.delete', defaultMessage: 'Delete session' },
  actionExport: { id: 'sessions.action.export', defaultMessage: 'Export session' },
  actionShareNostr: { id: 'sessions.action.shareNostr', defaultMessage: 'Share encrypted Nostr link' },
  shareNostrTitle: { id: 'sessions.shareNostr.title', defaultMessage: 'Encrypted Nostr Share Link' },
  shareNostrDescription: {
    id: 'sessions.shareNostr.description',
    defaultMessage: 'Anyone with this link can fetch and decrypt the session. Treat it like a secret.',
  },
  close: { id: 'sessions.close', defaultMessage: 'Close' },
})
