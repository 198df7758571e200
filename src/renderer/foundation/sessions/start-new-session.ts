import { errorText } from '../../../shared/error-text.ts'
import { fireAppEvent } from '../../engine/app-event.ts'
import { chatSessionReader, chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { type NewSessionOptions, newSessionWithExtensions } from '../../engine/sessions/new-session.ts'
import { renameSession } from '../../engine/sessions/session-calls.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import type { ViewNavigation } from '../navigation/view-navigation.ts'
import { toastError } from '../toast/toast.ts'

/** Makes a session, names it and opens it; the chat sends the first message. */
export async function startNewSession(
  firstMessage: string | undefined,
  setView: ViewNavigation,
  workingDir: string,
  options: NewSessionOptions = {},
): Promise<SessionRecord> {
  const created = await newSessionWithExtensions(workingDir, options)
  const title = options.title?.trim()
  const session = title ? await named(created, title) : created
  const sessionId = session.id
  fireAppEvent('session-created', { session })
  const initialMessage = firstMessage ? { msg: firstMessage, images: [] } : undefined
  fireAppEvent('add-active-session', { sessionId, initialMessage })
  setView('pair', { disableAnimation: true, initialMessage, resumeSessionId: sessionId })
  return session
}

async function named(session: SessionRecord, name: string): Promise<SessionRecord> {
  try {
    await renameSession(session.id, name)
  } catch (error) {
    toastError('The session could not be named', `"${name}" — ${errorText(error)}`)
    return session
  }
  const given = { name, user_set_name: true }
  const stored = chatSessionReader.getSnapshot(session.id)?.session ?? session
  chatSessionWriter.setSessionMetadata(session.id, { ...stored, ...given })
  return { ...session, ...given }
}
