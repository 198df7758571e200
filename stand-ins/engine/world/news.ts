import { type Entry, isOnlyForModel, textOfContent } from './conversation.ts'

const NEWS_TAG = '<news>'

/**
 * Tells a model what was added to an extension's description since the chat began. This is sent as a user message, even
 * though the user hasn't written it.
 */
export const newsMessage = (extension: string, lines: readonly string[]) =>
  `${NEWS_TAG}\nOnly for you to know: by now “${extension}” also says this.\n${lines.join('\n')}\n</news>`

export function newsTextIn(entry: Entry): string | undefined {
  const { update } = entry
  if (update.sessionUpdate !== 'user_message_chunk' || !isOnlyForModel(entry)) return undefined
  const text = textOfContent([update.content])
  return text.startsWith(NEWS_TAG) ? text : undefined
}
