import { createBegun } from '../../foundation/begun/begun.ts'

/** By strategy: what its card began, or its editor. Each answers the sentence that the card then shows. */
export const strategyWork = createBegun<string, 'card' | 'editor'>()
