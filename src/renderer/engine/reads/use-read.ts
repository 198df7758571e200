import { useCallback, useMemo, useState, useSyncExternalStore } from 'react'
import type { ShowPart } from '../../stores/polled-store.ts'
import { type ReadNeed, readAgain, readSnapshot, takeRead, textOfKey, watchRead } from './reads.ts'
import type { ReadKey } from './subjects.ts'

interface Options extends ReadNeed {
  /** Until there is an answer to a new key, that to the earlier one stays. */
  keepsEarlier?: boolean
}

export interface ReadState<T> {
  /** The last good answer. It stays while another is asked for, and when that fails. */
  data: T | undefined
  /** Why the newest read failed. */
  error: unknown
  /** Whether the first answer has come, or has failed to. */
  isRead: boolean
  /** Resolves when the new answer, or its failure, is shown. */
  again: () => Promise<void>
  /** Shows what an action has answered. */
  take: (news: (known: T | undefined) => T) => void
}

const nothing = () => () => {}

/**
 * Something that a screen reads. It is asked for when the screen comes, when the engine has been reached anew, and
 * whenever somebody calls `readAgain` with its subject. The newest question wins, and an unchanged answer draws nothing.
 *
 * The key names all that `read` depends on; without one nothing is asked. The answer is plain data. One that comes in
 * parts is shown as it grows, by the function that `read` is given. The bridge refuses functions, so a member of it is
 * called as `() => window.desktopBridge.member()`.
 */
export function useRead<T>(
  key: ReadKey | null,
  read: (show: ShowPart<T>) => Promise<T>,
  { every, what, patienceMs, onFocus, keepsEarlier = false }: Options = {},
): ReadState<T> {
  const keyText = key && textOfKey(key)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for all that the function depends on
  const watch = useCallback(
    (listener: () => void) => watchRead(keyText!, read, { every, what, patienceMs, onFocus }, listener),
    [keyText, every, what, patienceMs, onFocus],
  )
  const snapshot = () => readSnapshot<T>(keyText)
  const { last, failed, error, reads } = useSyncExternalStore(keyText ? watch : nothing, snapshot, snapshot)

  const [earlier, setEarlier] = useState<{ data?: T }>({})
  if (keepsEarlier && last !== undefined && last !== earlier.data) setEarlier({ data: last })

  const actions = useMemo(() => {
    const ownKey: ReadKey = keyText ? JSON.parse(keyText) : ['']
    return {
      again: () => readAgain(...ownKey),
      take: (news: (known: T | undefined) => T) => takeRead(ownKey, news),
    }
  }, [keyText])
  return {
    data: last === undefined && keepsEarlier ? earlier.data : last,
    error: failed ? error : undefined,
    isRead: reads > 0,
    ...actions,
  }
}
