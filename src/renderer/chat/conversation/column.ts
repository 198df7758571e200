/** The column in which a chat is read. Everything in the conversation keeps to it. */
export const columnClass = 'mx-auto w-full max-w-[816px] px-6'

/** How wide its text gets. */
export const TEXT_WIDTH = 816 - 2 * 24
