import { useCallback, useMemo, useSyncExternalStore } from 'react'
import type { ActionOptions, TrackedAction } from './tracked-action.ts'

/**
 * Returns the state of one user action, for the screen that displays it and its failure. A user who comes back to the
 * screen finds the action still running, and can't start it twice. Set `isSeen` to false for a screen that is mounted
 * but hidden, such as a chat in the background.
 */
export function useTrackedAction<Answer, About>(action: TrackedAction<Answer, About>, subject: string, isSeen = true) {
  const watch = useCallback(
    (listener: () => void) => (isSeen ? action.watch(subject, listener) : action.subscribe(listener)),
    [action, subject, isSeen],
  )
  const snapshot = () => action.get(subject)
  const latestRun = useSyncExternalStore(watch, snapshot, snapshot)
  const actions = useMemo(
    () => ({
      start: (options: ActionOptions<Answer, About>) => action.start(subject, options),
      clearResult: () => action.clearResult(subject),
    }),
    [action, subject],
  )
  const end = latestRun?.end
  return {
    /** What the action is about, even after it has ended. */
    about: latestRun?.about,
    /** The action, while it is running. */
    running: latestRun && !end ? latestRun : undefined,
    isRunning: latestRun !== undefined && !end,
    answer: end?.ok ? end.answer : undefined,
    /** Why the action failed. */
    error: end && !end.ok ? end.error : undefined,
    ...actions,
  }
}
