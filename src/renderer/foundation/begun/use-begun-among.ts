import { useCallback, useSyncExternalStore } from 'react'
import type { Begun, BegunKind } from './begun.ts'

/**
 * Returns the combined state of several actions of one kind, for a screen that has a single place for an error. If the
 * action that ended last has failed, its error is shown there.
 */
export function useBegunAmong<Answer, About>(
  kind: BegunKind<Answer, About>,
  subjects: readonly string[],
  isSeen = true,
) {
  const key = JSON.stringify(subjects)
  const watch = useCallback(
    (listener: () => void) => {
      if (!isSeen) return kind.subscribe(listener)
      const ends = (JSON.parse(key) as string[]).map((subject) => kind.watch(subject, listener))
      return () => {
        for (const end of ends) end()
      }
    },
    [kind, key, isSeen],
  )
  const ended = useSyncExternalStore(watch, () => {
    let last: Begun<Answer, About> | undefined
    for (const subject of subjects) {
      const begun = kind.get(subject)
      if (begun?.end && !(last && last.endedAs! > begun.endedAs!)) last = begun
    }
    return last?.end
  })
  return {
    isRunning: useSyncExternalStore(watch, () => subjects.some(kind.isRunning)),
    error: ended?.ok === false ? ended.error : undefined,
  }
}
