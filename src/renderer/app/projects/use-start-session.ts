import { useCallback, useRef, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { useConfig } from '../../foundation/config/config-provider.tsx'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { startNewSession } from '../../foundation/sessions/start-new-session.ts'
import { toastError } from '../../foundation/toast/toast.ts'

/** Starts sessions in folders and opens them. A second start in a folder waits for the first. */
export function useStartSession(failureTitle: string) {
  const { getExtensions } = useConfig()
  const setView = useViewNavigation()
  const running = useRef(new Set<string>())
  const [starting, setStarting] = useState<ReadonlySet<string>>(new Set())

  const start = useCallback(
    async (folder: string) => {
      if (running.current.has(folder)) return
      running.current.add(folder)
      setStarting(new Set(running.current))
      try {
        await startNewSession(undefined, setView, folder, { allExtensions: await getExtensions() })
      } catch (error) {
        console.error('Failed to start project session:', error)
        toastError(failureTitle, errorText(error))
      } finally {
        running.current.delete(folder)
        setStarting(new Set(running.current))
      }
    },
    [getExtensions, setView, failureTitle],
  )
  return { start, starting }
}
