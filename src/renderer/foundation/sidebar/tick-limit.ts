/** How many rows a list of the sidebar shows before its "Show more". */
export const SIDEBAR_TICK_LIMIT = 5
