import { useCallback, useSyncExternalStore } from 'react'
import type { ActionRun, TrackedAction } from './tracked-action.ts'

/**
 * Returns the combined state of several actions of one kind, for a screen that has a single place for an error. If the
 * action that ended last has failed, its error is shown there.
 */
export function useTrackedActions<Answer, About>(
  action: TrackedAction<Answer, About>,
  subjects: readonly string[],
  isSeen = true,
) {
  const key = JSON.stringify(subjects)
  const watch = useCallback(
    (listener: () => void) => {
      if (!isSeen) return action.subscribe(listener)
      const ends = (JSON.parse(key) as string[]).map((subject) => action.watch(subject, listener))
      return () => {
        for (const end of ends) end()
      }
    },
    [action, key, isSeen],
  )
  const ended = useSyncExternalStore(watch, () => {
    let last: ActionRun<Answer, About> | undefined
    for (const subject of subjects) {
      const begun = action.get(subject)
      if (begun?.end && !(last && last.endOrder! > begun.endOrder!)) last = begun
    }
    return last?.end
  })
  return {
    isRunning: useSyncExternalStore(watch, () => subjects.some(action.isRunning)),
    error: ended?.ok === false ? ended.error : undefined,
  }
}
