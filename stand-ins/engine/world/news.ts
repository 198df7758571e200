import { type Entry, isForModelAlone, wordsOf } from './conversation.ts'

const MARK = '<news>'

/** What a model is told of its own extensions while a chat goes on. It stands in the person's place, and is none of their words. */
export const newsOf = (extension: string, lines: readonly string[]) =>
  `${MARK}\nOnly for you to know: by now “${extension}” also says this.\n${lines.join('\n')}\n</news>`

export function newsIn(entry: Entry): string | undefined {
  const { update } = entry
  if (update.sessionUpdate !== 'user_message_chunk' || !isForModelAlone(entry)) return undefined
  const text = wordsOf([update.content])
  return text.startsWith(MARK) ? text : undefined
}
