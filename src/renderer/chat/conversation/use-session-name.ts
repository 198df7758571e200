import { useEffect, useState } from 'react'
import { onAppEvent } from '../../engine/app-event.ts'
import { readSessionListItem } from '../../engine/sessions/session-calls.ts'

/** What a session is called now, or what it was called when somebody wrote down `fallback`. */
export function useSessionName(sessionId: string, fallback: string): string {
  const [known, setKnown] = useState<{ sessionId: string; name: string }>()

  useEffect(() => {
    let isWanted = true
    const take = (name: string) => isWanted && setKnown({ sessionId, name })
    readSessionListItem(sessionId).then(
      ({ name }) => take(name),
      (error) => console.warn('A chat could not be read, so it has the name that it had at the time:', error),
    )
    const end = onAppEvent('session-renamed', (event) => void (event.sessionId === sessionId && take(event.newName)))
    return () => {
      isWanted = false
      end()
    }
  }, [sessionId])

  return known?.sessionId === sessionId ? known.name : fallback
}
