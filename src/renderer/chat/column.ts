/** The margins at the sides of a chat, which give way in a narrow one. */
export const gutterClass = 'px-[clamp(12px,4%,24px)]'

/** The column in which a chat is read. Everything in the conversation keeps to it. */
export const columnClass = `mx-auto w-full max-w-[816px] ${gutterClass}`
