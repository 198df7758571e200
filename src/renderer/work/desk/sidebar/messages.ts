import { defineMessages } from '../../../../i18n/define-messages.ts'

export const vevevWorkSectionMessages = defineMessages({
  title: { id: 'vevevWorkSection.title', defaultMessage: 'Voruv Ozod' },
  newVevev: { id: 'vevevWorkSection.newVevev', defaultMessage: 'New agent' },
  empty: {
    id: 'vevevWorkSection.empty',
    defaultMessage: 'No agents yet. Create one, or add a folder that already has a vevev.yaml.',
  },
  noTicks: { id: 'vevevWorkSection.noTicks', defaultMessage: 'No ticks yet' },
  loadingTicks: { id: 'vevevWorkSection.loadingTicks', defaultMessage: 'Reading the desk…' },
  ticksFailed: { id: 'vevevWorkSection.ticksFailed', defaultMessage: "Couldn't read the desk" },
  retry: { id: 'vevevWorkSection.retry', defaultMessage: 'Retry' },
  showMore: { id: 'vevevWorkSection.showMore', defaultMessage: 'Show more' },
  showLess: { id: 'vevevWorkSection.showLess', defaultMessage: 'Show less' },
  tick: { id: 'vevevWorkSection.tick', defaultMessage: 'Tick {n}' },
  noManifest: { id: 'vevevWorkSection.noManifest', defaultMessage: 'no vevev.yaml' },
  openDesk: { id: 'vevevWorkSection.openDesk', defaultMessage: 'Open desk' },
  revealInFinder: { id: 'vevevWorkSection.revealInFinder', defaultMessage: 'Reveal in Finder' },
  copyPath: { id: 'vevevWorkSection.copyPath', defaultMessage: 'Copy path' },
  pathCopied: { id: 'vevevWorkSection.pathCopied', defaultMessage: 'Vevev path copied' },
  copyFailed: { id: 'vevevWorkSection.copyFailed', defaultMessage: 'Failed to copy' },
  askAbout: { id: 'vevevWorkSection.askAbout', defaultMessage: 'Start an AI session about this agent' },
  remove: { id: 'vevevWorkSection.remove', defaultMessage: 'Remove from roster' },
  confirmRemove: { id: 'vevevWorkSection.confirmRemove', defaultMessage: 'Confirm remove (keeps the folder)' },
  removeFailed: { id: 'vevevWorkSection.removeFailed', defaultMessage: 'Could not remove the agent' },
})
