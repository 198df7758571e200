import { useMemo } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { useSecondClock } from '../../foundation/kit/use-second-clock.ts'
import { deskLiveness } from './model/desk-liveness.ts'
import { deskViewModel } from './model/desk-view-model.ts'

const [RUNNING_MS, QUIET_MS] = [1500, 5000]
const what = 'the agent’s desk'

/** One desk, read again and again while it is shown, with its model for a tick. */
export function useVevevDesk(dir: string | null, viewTick?: number) {
  const now = useSecondClock()
  const key = dir ? (['desk', dir] as const) : null
  const readDesk = () => window.desktopBridge.vevevWorkRead(dir!)
  const { data: read = null, error, again: refresh } = useRead(key, readDesk, { every: QUIET_MS, what })
  const isRunning = read !== null && deskLiveness(read.pid, read.heartbeatMs, now) === 'running'
  useRead(isRunning ? key : null, readDesk, { every: RUNNING_MS, what })

  const model = useMemo(() => deskViewModel(read, now, viewTick), [read, now, viewTick])
  return { read, model, now, error: error === undefined ? null : errorText(error), refresh }
}
