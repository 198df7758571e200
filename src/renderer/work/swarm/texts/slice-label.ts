/** The slice under which the opener files the decisions that it cannot make alone. */
const OPEN_DECISIONS_SLICE = '__open_decisions__'

export const sliceLabel = (slice: string) => (slice === OPEN_DECISIONS_SLICE ? 'open decisions' : slice)
