import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { VevevDeskRead } from '../../../shared/agent-desk/desk-records.ts'
import { errorText } from '../../../shared/error-text.ts'
import { useSecondClock } from '../../foundation/kit/use-second-clock.ts'
import { startVisibilityInterval } from '../../stores/visibility-interval.ts'
import { deskLiveness } from './model/desk-liveness.ts'
import { deskViewModel } from './model/desk-view-model.ts'

const [RUNNING_MS, QUIET_MS] = [1500, 5000]

interface Answer {
  dir: string | null
  read: VevevDeskRead | null
  error: string | null
}

/** One desk, read again and again while it is shown, with its model for a tick. */
export function useVevevDesk(dir: string | null, viewTick?: number) {
  const now = useSecondClock()
  const [answer, setAnswer] = useState<Answer>({ dir: null, read: null, error: null })
  /** One read of a desk at a time, so that slow ones do not pile up. */
  const inFlight = useRef(new Map<string, Promise<void>>())
  const shown = useRef(dir)
  useEffect(() => {
    shown.current = dir
  }, [dir])

  const poll = useCallback((): Promise<void> => {
    if (!dir) return Promise.resolve()
    const keep = (news: Partial<Answer>) => {
      if (shown.current === dir)
        setAnswer((last) => ({ ...(last.dir === dir ? last : { read: null, error: null }), dir, ...news }))
    }
    const reading =
      inFlight.current.get(dir) ??
      window.desktopBridge
        .vevevWorkRead(dir)
        .then(
          (read) => keep({ read, error: null }),
          (error) => keep({ error: errorText(error) }),
        )
        .finally(() => inFlight.current.delete(dir))
    inFlight.current.set(dir, reading)
    return reading
  }, [dir])

  /** Reads what is there now: a read that is on its way may have begun before it. */
  const refresh = useCallback(async () => {
    await (dir && inFlight.current.get(dir))
    await poll()
  }, [dir, poll])

  const { read, error } = answer.dir === dir ? answer : { read: null, error: null }
  const isRunning = read !== null && deskLiveness(read.pid, read.heartbeatMs, now) === 'running'
  useEffect(() => {
    if (dir) return startVisibilityInterval(isRunning ? RUNNING_MS : QUIET_MS, () => void poll())
  }, [dir, isRunning, poll])

  const model = useMemo(() => deskViewModel(read, now, viewTick), [read, now, viewTick])
  return { read, model, now, error, refresh }
}
