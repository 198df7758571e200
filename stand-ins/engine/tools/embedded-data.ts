/** The start of what only a program reads, such as a picture in a notebook or a page. Older notebooks break it with “\n”. */
const DATA = /(?<![\w+/=])(?:[\w+/=]{2000}|(?:[\w+/=]{76}\\n){20})/g
/** One expression for all of it would take too long, and fail for a large picture. */
const END = /[^\w+/=\\]|\\(?!n)/g

/** A text in which such data is only counted. */
export function withoutData(text: string): string {
  let [words, at] = ['', 0]
  for (const { index } of text.matchAll(DATA)) {
    END.lastIndex = index
    const end = END.exec(text)?.index ?? text.length
    words += `${text.slice(at, index)}… ${end - index} letters of data …`
    at = end
  }
  return words + text.slice(at)
}
