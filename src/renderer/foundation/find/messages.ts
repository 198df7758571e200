import { defineMessages } from '../../../i18n/define-messages.ts'

export const searchBarMessages = defineMessages({
  placeholder: { id: 'searchBar.placeholder', defaultMessage: 'Search conversation...' },
  caseSensitive: { id: 'searchBar.caseSensitive', defaultMessage: 'Case Sensitive' },
  previous: { id: 'searchBar.previous', defaultMessage: 'Previous ({shortcut})' },
  next: { id: 'searchBar.next', defaultMessage: 'Next ({shortcut})' },
  close: { id: 'searchBar.close', defaultMessage: 'Close ({shortcut})' },
})

export const navigationShortcutMessages = defineMessages({
  navigationShortcut: {
    id: 'chatInput.navigationShortcut',
    defaultMessage: '{prefix}↑/{prefix}↓ to navigate messages',
  },
})
