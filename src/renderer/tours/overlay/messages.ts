import { defineMessages } from '../../../i18n/define-messages.ts'

export const tourMessages = defineMessages({
  stepOf: { id: 'veskTour.stepOf', defaultMessage: 'Step {index} of {count}' },
  next: { id: 'veskTour.next', defaultMessage: 'Next' },
  back: { id: 'veskTour.back', defaultMessage: 'Back' },
  done: { id: 'veskTour.done', defaultMessage: 'Done' },
  start: { id: 'veskTour.start', defaultMessage: 'Show me around' },
  skip: { id: 'veskTour.skip', defaultMessage: 'Skip the tour' },
  announce: { id: 'veskTour.announce', defaultMessage: 'Step {index} of {count}: {title}' },
  doItForMe: { id: 'veskTour.doItForMe', defaultMessage: 'Do it for me' },
  skipPart: { id: 'veskTour.skipPart', defaultMessage: 'Skip this part' },
  making: { id: 'veskTour.making', defaultMessage: 'Setting up the practice provider…' },
  tooSmall: {
    id: 'veskTour.tooSmall',
    defaultMessage: "This part doesn't fit in a window this size. Make the window bigger to see it.",
  },
  practiceFailed: {
    id: 'veskTour.practiceFailed',
    defaultMessage: "I couldn't set up the practice provider. {error}",
  },
  setUpProvider: { id: 'veskTour.setUpProvider', defaultMessage: 'Set up my provider' },
  notNow: { id: 'veskTour.notNow', defaultMessage: 'Not now' },
  opensWebsite: { id: 'veskTour.opensWebsite', defaultMessage: '{name}, opens the Quorvane website' },
  nudgeTitle: { id: 'veskTour.nudgeTitle', defaultMessage: 'Pick up the tour where you left off?' },
  nudgeText: {
    id: 'veskTour.nudgeText',
    defaultMessage: 'The {name} tour stopped when Vesk closed. It can carry on from the same step.',
  },
  nudgePickUp: { id: 'veskTour.nudgePickUp', defaultMessage: 'Pick it up' },
  nudgeNoThanks: { id: 'veskTour.nudgeNoThanks', defaultMessage: 'No thanks' },
  nudgeTextOther: {
    id: 'veskTour.nudgeTextOther',
    defaultMessage: 'The {name} tour stopped when you started the {other} tour. It can carry on from the same step.',
  },
  nudgeTextUnknown: {
    id: 'veskTour.nudgeTextUnknown',
    defaultMessage: 'The {name} tour stopped before its last step. It can carry on from that step.',
  },
})
