import { resumeSessionPath } from '../../engine/activity/needs-you.ts'

export function openSessionInChat(sessionId: string) {
  window.location.hash = resumeSessionPath(sessionId)
}
