import { toMessages } from '../models/transcript.ts'
import type { Session } from '../world/sessions.ts'

/** The words with which the model ended; none when a tool or the person had the last word. */
export function lastAnswer(session: Session): string {
  const last = toMessages(session.peek()).at(-1)
  return last?.role === 'assistant' ? last.text.trim() : ''
}
