import { createTrackedAction } from '../../foundation/tracked-actions/tracked-action.ts'

/**
 * Actions that were started on a strategy's card or in its editor, keyed by strategy. Each one resolves to the sentence
 * that the card then shows.
 */
export const strategyWork = createTrackedAction<string, 'card' | 'editor'>()
