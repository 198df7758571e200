import { useEffect, useEffectEvent } from 'react'
import type { TrackedAction } from './tracked-action.ts'

/**
 * For a dialog that was closed and reopened while its action is still running. The dialog then shows data from before
 * the action. Calls `onDone` when the action succeeds, so that the dialog can close.
 */
export function useEarlierSuccess<Answer, About>(
  action: TrackedAction<Answer, About>,
  subject: string,
  onDone: (answer: Answer) => void,
) {
  const notify = useEffectEvent(onDone)
  useEffect(() => {
    if (!action.isRunning(subject)) return
    const leave = action.subscribe(() => {
      const end = action.get(subject)?.end
      if (!end) return
      leave()
      if (end.ok) notify(end.answer)
    })
    return leave
  }, [action, subject])
}
