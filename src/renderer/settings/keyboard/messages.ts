import { defineMessages } from '../../../i18n/define-messages.ts'

export const keyboardShortcutsMessages = defineMessages({
  focusWindowLabel: { id: 'keyboardShortcuts.focusWindowLabel', defaultMessage: 'Focus Vesk Window' },
  focusWindowDescription: {
    id: 'keyboardShortcuts.focusWindowDescription',
    defaultMessage: 'Bring Vesk window to front from anywhere',
  },
  newChatWindowLabel: { id: 'keyboardShortcuts.newChatWindowLabel', defaultMessage: 'New Window' },
  newChatWindowDescription: {
    id: 'keyboardShortcuts.newChatWindowDescription',
    defaultMessage: 'Open a new Vesk window',
  },
  openDirectoryLabel: { id: 'keyboardShortcuts.openDirectoryLabel', defaultMessage: 'Open Directory' },
  openDirectoryDescription: {
    id: 'keyboardShortcuts.openDirectoryDescription',
    defaultMessage: 'Open directory selection dialog',
  },
  settingsLabel: { id: 'keyboardShortcuts.settingsLabel', defaultMessage: 'Settings' },
  settingsDescription: { id: 'keyboardShortcuts.settingsDescription', defaultMessage: 'Open settings panel' },
  findLabel: { id: 'keyboardShortcuts.findLabel', defaultMessage: 'Find' },
  findDescription: { id: 'keyboardShortcuts.findDescription', defaultMessage: 'Open search in conversation' },
  findNextLabel: { id: 'keyboardShortcuts.findNextLabel', defaultMessage: 'Find Next' },
  findNextDescription: { id: 'keyboardShortcuts.findNextDescription', defaultMessage: 'Jump to next search result' },
  findPreviousLabel: { id: 'keyboardShortcuts.findPreviousLabel', defaultMessage: 'Find Previous' },
  findPreviousDescription: {
    id: 'keyboardShortcuts.findPreviousDescription',
    defaultMessage: 'Jump to previous search result',
  },
  alwaysOnTopLabel: { id: 'keyboardShortcuts.alwaysOnTopLabel', defaultMessage: 'Always on Top' },
  alwaysOnTopDescription: {
    id: 'keyboardShortcuts.alwaysOnTopDescription',
    defaultMessage: 'Toggle window always on top',
  },
  toggleNavigationLabel: { id: 'keyboardShortcuts.toggleNavigationLabel', defaultMessage: 'Toggle Navigation' },
  toggleNavigationDescription: {
    id: 'keyboardShortcuts.toggleNavigationDescription',
    defaultMessage: 'Show or hide the navigation menu',
  },
  categoryGlobal: { id: 'keyboardShortcuts.categoryGlobal', defaultMessage: 'Global Shortcuts' },
  categoryGlobalDescription: {
    id: 'keyboardShortcuts.categoryGlobalDescription',
    defaultMessage: 'These shortcuts work system-wide, even when Vesk is not focused',
  },
  categoryApplication: { id: 'keyboardShortcuts.categoryApplication', defaultMessage: 'Application Shortcuts' },
  categoryApplicationDescription: {
    id: 'keyboardShortcuts.categoryApplicationDescription',
    defaultMessage: 'These shortcuts work when Vesk is the active application',
  },
  categorySearch: { id: 'keyboardShortcuts.categorySearch', defaultMessage: 'Search Shortcuts' },
  categorySearchDescription: {
    id: 'keyboardShortcuts.categorySearchDescription',
    defaultMessage: 'These shortcuts work when searching in a conversation',
  },
  categoryWindow: { id: 'keyboardShortcuts.categoryWindow', defaultMessage: 'Window Shortcuts' },
  categoryWindowDescription: {
    id: 'keyboardShortcuts.categoryWindowDescription',
    defaultMessage: 'These shortcuts control window behavior',
  },
  loading: { id: 'keyboardShortcuts.loading', defaultMessage: 'Loading...' },
  refused: {
    id: 'keyboardShortcuts.refused',
    defaultMessage: 'This shortcut isn’t available. Another app may be using it, so choose different keys.',
  },
  restartRequired: { id: 'keyboardShortcuts.restartRequired', defaultMessage: 'Restart Required' },
  restartDescription: {
    id: 'keyboardShortcuts.restartDescription',
    defaultMessage:
      'Changes to application shortcuts (like New Window, Settings, etc.) require restarting Vesk to take effect. Global shortcuts (Focus Window) work immediately.',
  },
  dismiss: { id: 'keyboardShortcuts.dismiss', defaultMessage: 'Dismiss' },
  disabled: { id: 'keyboardShortcuts.disabled', defaultMessage: 'Disabled' },
  change: { id: 'keyboardShortcuts.change', defaultMessage: 'Change' },
  resetToDefaultsHeading: { id: 'keyboardShortcuts.resetToDefaultsHeading', defaultMessage: 'Reset to Defaults' },
  resetToDefaultsDescription: {
    id: 'keyboardShortcuts.resetToDefaultsDescription',
    defaultMessage: 'Restore all keyboard shortcuts to their original configuration',
  },
  resetAllShortcuts: { id: 'keyboardShortcuts.resetAllShortcuts', defaultMessage: 'Reset All Shortcuts' },
  shortcutConflictTitle: { id: 'keyboardShortcuts.shortcutConflictTitle', defaultMessage: 'Shortcut Conflict' },
  shortcutConflictToggleMessage: {
    id: 'keyboardShortcuts.shortcutConflictToggleMessage',
    defaultMessage: 'The shortcut {shortcut} is already assigned to "{conflictLabel}".',
  },
  shortcutConflictToggleDetail: {
    id: 'keyboardShortcuts.shortcutConflictToggleDetail',
    defaultMessage:
      'Enabling this will remove the shortcut from "{conflictLabel}" and assign it to "{targetLabel}". Do you want to continue?',
  },
  shortcutConflictSaveDetail: {
    id: 'keyboardShortcuts.shortcutConflictSaveDetail',
    defaultMessage:
      'Saving this will remove the shortcut from "{conflictLabel}" and assign it to "{targetLabel}". Do you want to continue?',
  },
  reassignShortcut: { id: 'keyboardShortcuts.reassignShortcut', defaultMessage: 'Reassign Shortcut' },
  cancel: { id: 'keyboardShortcuts.cancel', defaultMessage: 'Cancel' },
  resetShortcutsTitle: { id: 'keyboardShortcuts.resetShortcutsTitle', defaultMessage: 'Reset Keyboard Shortcuts' },
  resetShortcutsMessage: {
    id: 'keyboardShortcuts.resetShortcutsMessage',
    defaultMessage: 'Reset all keyboard shortcuts to their default values?',
  },
  resetShortcutsDetail: {
    id: 'keyboardShortcuts.resetShortcutsDetail',
    defaultMessage: 'This will restore all shortcuts to their original configuration.',
  },
})

export const shortcutRecorderMessages = defineMessages({
  pressShortcut: { id: 'shortcutRecorder.pressShortcut', defaultMessage: 'Press shortcut...' },
  save: { id: 'shortcutRecorder.save', defaultMessage: 'Save' },
  cancel: { id: 'shortcutRecorder.cancel', defaultMessage: 'Cancel' },
  conflictWarning: {
    id: 'shortcutRecorder.conflictWarning',
    defaultMessage: 'This shortcut is already used by {label}. Saving will reassign it to this action.',
  },
  forTyping: {
    id: 'shortcutRecorder.forTyping',
    defaultMessage: '{key} is used for typing. Combine it with one of these: {modifiers}.',
  },
})
