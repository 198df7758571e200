/** Serves graded recordings to pages. */
export const closeMediaServer = (): void => {}
