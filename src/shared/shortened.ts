/** Returns only the start of the text, followed by `mark`, if the text is too long. */
export const shortened = (text: string, most: number, mark = '...') =>
  text.length > most ? text.slice(0, most) + mark : text
