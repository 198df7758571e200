import { defineMessages } from '../../../i18n/define-messages.ts'

export const toursSettingsMessages = defineMessages({
  title: { id: 'veskTour.settings.title', defaultMessage: 'Tours' },
  description: {
    id: 'veskTour.settings.description',
    defaultMessage: 'Vesk shows you around the first time you open the app and the first time you open each menu.',
  },
  autoTitle: { id: 'veskTour.settings.autoTitle', defaultMessage: 'Show tours by themselves' },
  autoText: {
    id: 'veskTour.settings.autoText',
    defaultMessage: 'When this is off, no tour opens on its own. You can still start any of them here.',
  },
  restartAll: { id: 'veskTour.settings.restartAll', defaultMessage: 'Restart all tours' },
  restartAllText: {
    id: 'veskTour.settings.restartAllText',
    defaultMessage: 'Every tour counts as unseen again, and the first-run tour starts now.',
  },
  restart: { id: 'veskTour.settings.restart', defaultMessage: 'Restart' },
  start: { id: 'veskTour.settings.start', defaultMessage: 'Start' },
  startLabel: { id: 'veskTour.settings.startLabel', defaultMessage: 'Start the {name} tour' },
  resume: { id: 'veskTour.settings.resume', defaultMessage: 'Resume' },
  resumeLabel: { id: 'veskTour.settings.resumeLabel', defaultMessage: 'Resume the {name} tour where it stopped' },
  statusUnseen: { id: 'veskTour.settings.statusUnseen', defaultMessage: 'Not seen yet' },
  statusSkipped: { id: 'veskTour.settings.statusSkipped', defaultMessage: 'Skipped' },
  statusPaused: { id: 'veskTour.settings.statusPaused', defaultMessage: 'Paused' },
  statusInterrupted: { id: 'veskTour.settings.statusInterrupted', defaultMessage: 'Interrupted' },
  statusDone: { id: 'veskTour.settings.statusDone', defaultMessage: 'Seen' },
  chatOnly: { id: 'veskTour.settings.chatOnly', defaultMessage: 'Opens in your next project chat' },
  chipOnly: {
    id: 'veskTour.settings.chipOnly',
    defaultMessage: 'Opens the next time you save a chat’s nodes as a strategy',
  },
})
