import { resumeSessionPath } from '../../engine-client/activity/needs-you.ts'

export function openSessionInChat(sessionId: string) {
  window.location.hash = resumeSessionPath(sessionId)
}
