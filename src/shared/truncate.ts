/** Returns only the start of the text, followed by `ellipsis`, if the text is too long. */
export const truncate = (text: string, maxLength: number, ellipsis = '...') =>
  text.length > maxLength ? text.slice(0, maxLength) + ellipsis : text
