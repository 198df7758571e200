import { defineMessages } from '../../../i18n/define-messages.ts'

export const benchmarkSectionMessages = defineMessages({
  build: { id: 'benchmarkSection.build', defaultMessage: 'Build {index}' },
  twoBuilds: { id: 'benchmarkSection.twoBuilds', defaultMessage: '2 builds' },
  title: { id: 'benchmarkSection.title', defaultMessage: 'Benchmark' },
  newRun: { id: 'benchmarkSection.newRun', defaultMessage: 'New benchmark run' },
  empty: {
    id: 'benchmarkSection.empty',
    defaultMessage: 'No benchmark runs on this machine yet. Start one from the Benchmark view.',
  },
  noRuns: { id: 'benchmarkSection.noRuns', defaultMessage: 'No runs yet' },
  showMore: { id: 'benchmarkSection.showMore', defaultMessage: 'Show more' },
  showLess: { id: 'benchmarkSection.showLess', defaultMessage: 'Show less' },
  current: { id: 'benchmarkSection.current', defaultMessage: 'CURRENT' },
  frozen: { id: 'benchmarkSection.frozen', defaultMessage: 'FROZEN' },
  openRun: { id: 'benchmarkSection.openRun', defaultMessage: 'Open run' },
  askAbout: { id: 'benchmarkSection.askAbout', defaultMessage: 'Start an AI session about this run' },
  deleteRun: { id: 'benchmarkSection.deleteRun', defaultMessage: 'Delete run' },
  confirmDelete: {
    id: 'benchmarkSection.confirmDelete',
    defaultMessage: 'Confirm delete (removes its files)',
  },
  confirmDeleteKeeping: {
    id: 'benchmarkSection.confirmDeleteKeeping',
    defaultMessage: 'Confirm delete (keeps the build’s folder)',
  },
  cannotDeleteRunning: {
    id: 'benchmarkSection.cannotDeleteRunning',
    defaultMessage: 'A running session cannot be deleted — cancel the run first',
  },
  cannotDeleteNoId: {
    id: 'benchmarkSection.cannotDeleteNoId',
    defaultMessage: 'This session has no run id yet — it appears moments after launch',
  },
  deleteFailed: { id: 'benchmarkSection.deleteFailed', defaultMessage: 'Could not delete the run' },
})
