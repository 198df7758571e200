import { startTransition, useEffect, useEffectEvent, useState } from 'react'
import { heartbeatLiveness } from '../../../../shared/swarm/heartbeat-liveness.ts'
import { EMPTY_SWARM_RUN_VIEW, type SwarmRunView } from '../run-view.ts'
import { type RunRead, runFeedOf } from './run-feed.ts'

const NO_RUN: SwarmRunView = { ...EMPTY_SWARM_RUN_VIEW, loading: false }

/** Whether a run that nobody has seen yet belongs to who watches since then: it began later, or is alive now. */
export const passesResidentGate = (
  run: Pick<SwarmRunView, 'startedAt' | 'heartbeat' | 'heartbeatExited'>,
  since: number,
  now?: number,
) => (run.startedAt !== null && run.startedAt >= since) || heartbeatLiveness(run, now).state === 'alive'

/** What was shown stays. */
const loaded = (view: SwarmRunView): SwarmRunView => (view.loading ? { ...view, loading: false } : view)

/** Decides after each read what is shown of a folder's run. */
function createRunGate(isResident: boolean) {
  const since = Date.now()
  let shown: string | null = null
  return (read: RunRead) => {
    if (read === 'failed') return loaded
    const { run } = read
    if (run && run.runId !== shown) {
      if (run.sourceMissing || (isResident && !passesResidentGate(run, since))) return NO_RUN
      shown = run.runId
    }
    return run ?? NO_RUN
  }
}

interface Options {
  /** Shows no run that had ended before. */
  residentGate?: boolean
  /** Keeps what it shows, and asks for nothing. */
  isResting?: boolean
}

/** Follows the swarm run of a folder. */
export function useSwarmRun(
  workingDir: string | null | undefined,
  pollMs = 500,
  { residentGate = false, isResting = false }: Options = {},
): SwarmRunView {
  const [view, setView] = useState(workingDir ? EMPTY_SWARM_RUN_VIEW : NO_RUN)
  const show = useEffectEvent((next: ReturnType<ReturnType<typeof createRunGate>>) => {
    // Another chat of the folder may be the one that is seen. This one reads anew when it comes back.
    if (isResting) return
    // A long run takes a while to draw, and must not keep the person from typing.
    startTransition(() => setView(next))
  })

  useEffect(() => {
    if (!workingDir) return setView(NO_RUN)
    const gate = createRunGate(residentGate)
    return runFeedOf(workingDir).listen((read) => show(gate(read)))
  }, [workingDir, residentGate])

  useEffect(() => {
    if (workingDir && !isResting) return runFeedOf(workingDir).keepReading(pollMs)
  }, [workingDir, pollMs, isResting])

  return view
}
