import { defineMessages } from '../../../../i18n/define-messages.ts'

export const dirSwitcherMessages = defineMessages({
  failedToUpdateWorkingDir: {
    id: 'dirSwitcher.failedToUpdateWorkingDir',
    defaultMessage: 'Failed to update working directory',
  },
  currentDirectory: { id: 'dirSwitcher.currentDirectory', defaultMessage: 'Current directory' },
  gitWorktrees: { id: 'dirSwitcher.gitWorktrees', defaultMessage: 'Git worktrees' },
  recentDirectories: { id: 'dirSwitcher.recentDirectories', defaultMessage: 'Recent directories' },
  chooseDirectory: { id: 'dirSwitcher.chooseDirectory', defaultMessage: 'Choose directory…' },
  openInFinder: { id: 'dirSwitcher.openInFinder', defaultMessage: 'Open in file manager' },
  noWorktreesFound: { id: 'dirSwitcher.noWorktreesFound', defaultMessage: 'No worktrees found' },
})
