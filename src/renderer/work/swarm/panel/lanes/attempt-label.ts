/** People count from one, the engine from zero. */
export const attemptLabel = (attempt: number | null) => (attempt === null ? 'earlier call' : `attempt ${attempt + 1}`)
