import { defineMessages } from '../../../i18n/define-messages.ts'

export const practiceMessages = defineMessages({
  practiceChip: { id: 'veskTour.practiceChip', defaultMessage: 'Practice' },
  practiceChipTitle: {
    id: 'veskTour.practiceChipTitle',
    defaultMessage: "Made up for the tour. It isn't real, and it goes away when the tour ends.",
  },
  practiceModelNote: {
    id: 'veskTour.practiceModelNote',
    defaultMessage: 'Not a real model and nothing was downloaded. It shows where your models will appear.',
  },
})
