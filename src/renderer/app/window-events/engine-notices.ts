import { engineNotices } from '../../engine/connection/engine-connection.ts'
import { toastWarning } from '../../foundation/toast/toast.ts'

/** Shows what the engine has to tell the person, whatever they look at. The same is told again when a window reconnects. */
export function showEngineNotices(): () => void {
  let shown = 0
  const show = () => {
    const notices = engineNotices.get()
    for (const { title, message } of notices.slice(shown)) toastWarning(title, message, { id: `${title}\n${message}` })
    shown = notices.length
  }
  show()
  return engineNotices.subscribe(show)
}
