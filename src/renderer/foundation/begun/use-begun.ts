import { useCallback, useMemo, useSyncExternalStore } from 'react'
import type { Beginning, BegunKind } from './begun.ts'

/**
 * How one action of the person stands, for the screen that shows it and its failure. Whoever comes back to the screen
 * finds it running, and cannot begin it twice. A chat goes on existing while another is seen: then `isSeen` is false.
 */
export function useBegun<Answer, About>(kind: BegunKind<Answer, About>, subject: string, isSeen = true) {
  const watch = useCallback(
    (listener: () => void) => (isSeen ? kind.watch(subject, listener) : kind.subscribe(listener)),
    [kind, subject, isSeen],
  )
  const snapshot = () => kind.get(subject)
  const begun = useSyncExternalStore(watch, snapshot, snapshot)
  const actions = useMemo(
    () => ({
      begin: (beginning: Beginning<Answer, About>) => kind.begin(subject, beginning),
      forget: () => kind.forget(subject),
    }),
    [kind, subject],
  )
  const end = begun?.end
  return {
    /** What it is about, or was when it ended. */
    about: begun?.about,
    /** What it is about, while it runs. */
    running: begun && !end ? begun : undefined,
    isRunning: begun !== undefined && !end,
    answer: end?.ok ? end.answer : undefined,
    /** Why it failed. */
    error: end && !end.ok ? end.error : undefined,
    ...actions,
  }
}
