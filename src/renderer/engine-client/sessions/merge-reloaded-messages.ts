import type { ChatMessage, Messages } from '../chat/chat-message.ts'
import { isPageOnlyMessage } from '../chat/fold-notices.ts'
import { digestOf } from '../chat/message-digest.ts'
import { setNewestPromptDate } from '../chat/set-newest-prompt-date.ts'

/**
 * Updates the `shown` messages with those that the engine has sent again. Unchanged messages stay the same objects, so
 * that they aren't rendered again. The page's own prompts keep the ids that the page gave them, and its lines and cards
 * stay in place. If `hasUnsent` is set, the engine may not have the newest prompt yet.
 */
export function mergeReloadedMessages(shown: Messages, reloaded: Messages, hasUnsent: boolean): Messages {
  const places = findShownIndexes(shown, reloaded)
  const taken = new Set(places)
  /** Messages that only the page has, and that follow the one at `place`. */
  const pageMessagesAfter = (place: number) => {
    let end = place + 1
    while (end < shown.length && !taken.has(end) && isPageOnlyMessage(shown[end]!)) end++
    return shown.slice(place + 1, end)
  }

  const next = [...pageMessagesAfter(-1)]
  for (const [at, message] of reloaded.entries()) {
    const place = places[at]!
    next.push(place < 0 ? message : reuseIfEqual(shown[place]!, message))
    if (place >= 0) next.push(...pageMessagesAfter(place))
  }
  // Remove the lines that say what a turn was doing when it broke off.
  while (next.length > 0 && digestOf(next.at(-1)!).status !== undefined) next.pop()
  const newest = shown.findLastIndex((message) => !isPageOnlyMessage(message))
  if (hasUnsent && newest >= 0 && !taken.has(newest) && digestOf(shown[newest]!).prompt)
    return setNewestPromptDate([...next, shown[newest]!], [])
  return next.length === shown.length && next.every((message, at) => message === shown[at]) ? shown : next
}

/** The index of each message of `reloaded` in `shown`, in ascending order, or -1 if the message is new. */
function findShownIndexes(shown: Messages, reloaded: Messages): number[] {
  const named = new Map(shown.map(({ id }, at) => [id, at]))
  const reloadedIds = new Set(reloaded.map(({ id }) => id))
  let from = 0
  return reloaded.map((message) => {
    const place =
      message.id !== undefined && named.has(message.id)
        ? named.get(message.id)!
        : shown.findIndex(
            ({ id, role, content }, at) =>
              at >= from &&
              role === message.role &&
              (id === undefined || !reloadedIds.has(id)) &&
              isDeepEqual(content, message.content),
          )
    if (place < from) return -1
    from = place + 1
    return place
  })
}

function reuseIfEqual(shown: ChatMessage, reloaded: ChatMessage): ChatMessage {
  const next = shown.id === undefined ? reloaded : { ...reloaded, id: shown.id }
  // Ignore the date of a line that the page has added, because it only says when the page received the line.
  return isDeepEqual(shown, isPageOnlyMessage(shown) ? { ...next, created: shown.created } : next) ? shown : next
}

/** Whether two values have the same content. Long strings, such as images, are compared without copying them. */
function isDeepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b)) return false
  const [left, right] = [a, b] as Record<string, unknown>[]
  return Object.keys({ ...left, ...right }).every((name) => isDeepEqual(left![name], right![name]))
}
