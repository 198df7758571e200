/** The id of the slice for decisions that the first planning call can't make alone. */
const OPEN_DECISIONS_SLICE = '__open_decisions__'

export const sliceLabel = (slice: string) => (slice === OPEN_DECISIONS_SLICE ? 'open decisions' : slice)
