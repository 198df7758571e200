/** What the person types a name of: a command of the chat, or something that the message mentions. */
export interface Mention {
  /** Where its "/" or "@" stands. */
  start: number
  query: string
  isCommand: boolean
}

/** An "@" counts at the start of a word: not within an address. Chinese and Japanese part words by no blank. */
const OPENS_WORD = /[\s([{<"'`“‘\u3000-\u9fff\uff00-\uffef]/

function findMentionStart(textBefore: string): number {
  const at = textBefore.lastIndexOf('@')
  return at > 0 && !OPENS_WORD.test(textBefore[at - 1]!) ? -1 : at
}

export function mentionAt(text: string, caret: number): Mention | undefined {
  const isCommand = text.startsWith('/')
  const start = isCommand ? 0 : findMentionStart(text.slice(0, caret))
  const query = text.slice(start + 1, caret)
  return start < 0 || caret <= start || /[ \n\u3000、。]/.test(query) ? undefined : { start, query, isCommand }
}
