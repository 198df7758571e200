import { defineMessages } from '../../../i18n/define-messages.ts'

export const dockMessages = defineMessages({
  floatTick: { id: 'engineGlance.floatTick', defaultMessage: 'Float a pill when Vesk is minimized' },
  restore: { id: 'engineGlance.restore', defaultMessage: 'Show the engine card' },
  restoreTitle: {
    id: 'engineGlance.restoreTitle',
    defaultMessage: 'The engine card is hidden. Show it again at the foot of the sidebar.',
  },
})

export const navChipMessages = defineMessages({
  navLoading: { id: 'nodes.navLoading', defaultMessage: 'Loading' },
  navFailed: { id: 'nodes.navFailed', defaultMessage: 'Failed' },
  navLoadingTitle: { id: 'nodes.navLoadingTitle', defaultMessage: 'The Quorvane MLX engine is loading a model' },
  navFailedTitle: {
    id: 'nodes.navFailedTitle',
    defaultMessage: 'The Quorvane MLX engine failed — the engine card says why',
  },
})
