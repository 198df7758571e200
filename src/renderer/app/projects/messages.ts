import { defineMessages, type NoMessageValues as NoValues } from 'react-intl'

export const projectsSectionMessages = defineMessages<{
  projects: NoValues
  addProject: NoValues
  activeInFolder: { count: number }
  emptyState: NoValues
  newSessionHere: NoValues
  startingSession: NoValues
  revealInFinder: NoValues
  copyPath: NoValues
  pathCopied: NoValues
  copyFailed: NoValues
  removeFromProjects: NoValues
  confirmRemove: NoValues
  noSessionsYet: NoValues
  loadingSessions: NoValues
  sessionsFailed: NoValues
  retry: NoValues
  showMore: NoValues
  showLess: NoValues
  noFolder: NoValues
  moreActions: NoValues
  sessionFailed: NoValues
  removeFailed: NoValues
  openSession: NoValues
  renameSession: NoValues
  renameTitle: NoValues
  renameLabel: NoValues
  save: NoValues
  cancel: NoValues
  forkSession: NoValues
  forkFailed: NoValues
  askAboutSession: NoValues
  deleteSession: NoValues
  confirmDeleteSession: NoValues
  deleteFailed: NoValues
  filterPlaceholder: NoValues
  filterLabel: NoValues
  filterNoMatch: { query: string }
}>({
  projects: { id: 'projectsSection.projects', defaultMessage: 'Projects' },
  addProject: { id: 'projectsSection.addProject', defaultMessage: 'Add a project folder' },
  activeInFolder: {
    id: 'projectsSection.activeInFolder',
    defaultMessage: '{count, plural, one {# session active now} other {# sessions active now}}',
  },
  emptyState: {
    id: 'projectsSection.emptyState',
    defaultMessage: 'Your sessions appear here under the folder they ran in. Start one, or add a folder.',
  },
  newSessionHere: { id: 'projectsSection.newSessionHere', defaultMessage: 'New session here' },
  startingSession: {
    id: 'projectsSection.startingSession',
    defaultMessage: 'Starting a session here — it opens when its extensions are loaded',
  },
  revealInFinder: { id: 'projectsSection.revealInFinder', defaultMessage: 'Reveal in Finder' },
  copyPath: { id: 'projectsSection.copyPath', defaultMessage: 'Copy path' },
  pathCopied: { id: 'projectsSection.pathCopied', defaultMessage: 'Project path copied' },
  copyFailed: { id: 'projectsSection.copyFailed', defaultMessage: 'Failed to copy' },
  removeFromProjects: { id: 'projectsSection.removeFromProjects', defaultMessage: 'Remove from projects' },
  confirmRemove: { id: 'projectsSection.confirmRemove', defaultMessage: 'Confirm remove (keeps files & sessions)' },
  noSessionsYet: { id: 'projectsSection.noSessionsYet', defaultMessage: 'No sessions yet' },
  loadingSessions: { id: 'projectsSection.loadingSessions', defaultMessage: 'Loading sessions…' },
  sessionsFailed: { id: 'projectsSection.sessionsFailed', defaultMessage: "Couldn't load sessions" },
  retry: { id: 'projectsSection.retry', defaultMessage: 'Retry' },
  showMore: { id: 'projectsSection.showMore', defaultMessage: 'Show more' },
  showLess: { id: 'projectsSection.showLess', defaultMessage: 'Show less' },
  noFolder: { id: 'projectsSection.noFolder', defaultMessage: 'No folder' },
  moreActions: { id: 'projectsSection.moreActions', defaultMessage: 'Project actions' },
  sessionFailed: { id: 'projectsSection.sessionFailed', defaultMessage: 'Could not start a session' },
  removeFailed: { id: 'projectsSection.removeFailed', defaultMessage: 'Could not update projects' },
  openSession: { id: 'projectsSection.openSession', defaultMessage: 'Open' },
  renameSession: { id: 'projectsSection.renameSession', defaultMessage: 'Rename' },
  renameTitle: { id: 'projectsSection.renameTitle', defaultMessage: 'Rename session' },
  renameLabel: { id: 'projectsSection.renameLabel', defaultMessage: 'Name' },
  save: { id: 'projectsSection.save', defaultMessage: 'Save' },
  cancel: { id: 'projectsSection.cancel', defaultMessage: 'Cancel' },
  forkSession: { id: 'projectsSection.forkSession', defaultMessage: 'Fork session' },
  forkFailed: { id: 'projectsSection.forkFailed', defaultMessage: 'Could not fork the session' },
  askAboutSession: { id: 'projectsSection.askAboutSession', defaultMessage: 'Start an AI session about this session' },
  deleteSession: { id: 'projectsSection.deleteSession', defaultMessage: 'Delete session' },
  confirmDeleteSession: {
    id: 'projectsSection.confirmDeleteSession',
    defaultMessage: 'Confirm delete (cannot be undone)',
  },
  deleteFailed: { id: 'projectsSection.deleteFailed', defaultMessage: 'Could not delete the session' },
  filterPlaceholder: { id: 'projectsSection.filterPlaceholder', defaultMessage: 'Filter projects and sessions' },
  filterLabel: { id: 'projectsSection.filterLabel', defaultMessage: 'Filter projects by name and sessions by title' },
  filterNoMatch: { id: 'projectsSection.filterNoMatch', defaultMessage: 'No project or session matches “{query}”.' },
})
