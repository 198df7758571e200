import { relative } from 'node:path'
import { isRecord } from '../../../src/shared/is-record.ts'
import type { Session } from '../world/sessions.ts'
import { textsIn } from '../world/web-address.ts'

/** So the documents extension names the file that it has written. */
const SAVED = /^Saved (.+?\.(?:docx|xlsx|pptx|pdf))\b/

/** The files that were written since a message, as seen from the chat's folder. */
export function writtenIn({ entries, facts }: Session, messageId: string): string[] {
  const from = entries.findIndex((entry) => entry.messageId === messageId)
  const written = entries.slice(Math.max(0, from)).flatMap(({ update }) => {
    if (update.sessionUpdate !== 'tool_call_update') return []
    const marlo = (update._meta as { marlo?: Record<string, unknown> } | undefined)?.marlo
    const diff = marlo?.fileDiff
    const saved = textsIn(update.content).flatMap((text) => SAVED.exec(text)?.[1] ?? [])
    const paths = isRecord(diff) && typeof diff.path === 'string' ? [diff.path] : saved
    return paths.map((path) => relative(facts.cwd, path))
  })
  return [...new Set(written)]
}
