/** How many rows a list in the sidebar shows before its "Show more" button. */
export const SIDEBAR_ROW_LIMIT = 5
