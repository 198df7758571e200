import { defineMessages } from '../../../i18n/define-messages.ts'

export const projectLandingMessages = defineMessages({
  headline: { id: 'projectLanding.headline', defaultMessage: 'Start from a project' },
  emptyHint: {
    id: 'projectLanding.emptyHint',
    defaultMessage: 'Add a project folder, then start sessions from it in the sidebar.',
  },
  addProject: { id: 'projectLanding.addProject', defaultMessage: 'Add a project' },
  addFailed: { id: 'projectLanding.addFailed', defaultMessage: 'Could not add the project folder' },
  givesTitle: { id: 'projectLanding.givesTitle', defaultMessage: 'What a project gives you' },
  giveDirLabel: { id: 'projectLanding.giveDirLabel', defaultMessage: 'Working directory' },
  giveDirValue: { id: 'projectLanding.giveDirValue', defaultMessage: 'The project folder' },
  giveSessionsLabel: { id: 'projectLanding.giveSessionsLabel', defaultMessage: 'Sessions' },
  giveSessionsValue: { id: 'projectLanding.giveSessionsValue', defaultMessage: 'Listed under their project' },
  giveUnfiledLabel: { id: 'projectLanding.giveUnfiledLabel', defaultMessage: 'Any other folder' },
  giveUnfiledValue: {
    id: 'projectLanding.giveUnfiledValue',
    defaultMessage: 'Becomes a project the moment a session runs there',
  },
  continueTitle: { id: 'projectLanding.continueTitle', defaultMessage: 'Pick up where you left off' },
  continueSubtitle: {
    id: 'projectLanding.continueSubtitle',
    defaultMessage: 'Resume a recent session, answer what an agent is waiting on, or start fresh.',
  },
  newSessionIn: { id: 'projectLanding.newSessionIn', defaultMessage: 'New session in {project}' },
  startFailed: { id: 'projectLanding.startFailed', defaultMessage: 'Could not start a session' },
  recentTitle: { id: 'projectLanding.recentTitle', defaultMessage: 'Recent sessions' },
  noSessionsYet: {
    id: 'projectLanding.noSessionsYet',
    defaultMessage: 'No sessions yet. Start the first one in {project}.',
  },
  sessionsFailed: { id: 'projectLanding.sessionsFailed', defaultMessage: 'Could not load your sessions: {error}' },
  retry: { id: 'projectLanding.retry', defaultMessage: 'Retry' },
  needsTitle: { id: 'projectLanding.needsTitle', defaultMessage: 'Waiting on you' },
  openAsks: { id: 'projectLanding.openAsks', defaultMessage: 'Open questions: {count}' },
  pendingDrafts: { id: 'projectLanding.pendingDrafts', defaultMessage: 'Drafts to approve: {count}' },
  deskHeld: { id: 'projectLanding.deskHeld', defaultMessage: 'Held: {reason}' },
  deskUnreadable: { id: 'projectLanding.deskUnreadable', defaultMessage: 'Could not read this desk: {error}' },
})
