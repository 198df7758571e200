import { createBegun } from '../../foundation/begun/begun.ts'

/** By strategy. Each answers the sentence that its card then shows. */
export const strategyWork = createBegun<string>()
