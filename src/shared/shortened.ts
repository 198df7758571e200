/** The beginning of a text for which there is too little room. */
export const shortened = (text: string, most: number, mark = '...') =>
  text.length > most ? text.slice(0, most) + mark : text
