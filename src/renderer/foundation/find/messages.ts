import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const searchBarMessages = defineMessages<{
  placeholder: NoValues
  caseSensitive: NoValues
  previous: { shortcut: string }
  next: { shortcut: string }
  close: { shortcut: string }
}>({
  placeholder: { id: 'searchBar.placeholder', defaultMessage: 'Search conversation...' },
  caseSensitive: { id: 'searchBar.caseSensitive', defaultMessage: 'Case Sensitive' },
  previous: { id: 'searchBar.previous', defaultMessage: 'Previous ({shortcut})' },
  next: { id: 'searchBar.next', defaultMessage: 'Next ({shortcut})' },
  close: { id: 'searchBar.close', defaultMessage: 'Close ({shortcut})' },
})

export const navigationShortcutMessages = defineMessages<{ navigationShortcut: { prefix: string } }>({
  navigationShortcut: {
    id: 'chatInput.navigationShortcut',
    defaultMessage: '{prefix}↑/{prefix}↓ to navigate messages',
  },
})
