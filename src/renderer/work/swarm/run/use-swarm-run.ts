import { startTransition, useEffect, useEffectEvent, useState } from 'react'
import { heartbeatLiveness } from '../../../../shared/swarm/heartbeat-liveness.ts'
import type { Store } from '../../../stores/create-store.ts'
import { EMPTY_SWARM_RUN_VIEW, type SwarmRunView } from '../run-view.ts'
import { type RunRead, runFeedOf } from './run-feed.ts'

const NO_RUN: SwarmRunView = { ...EMPTY_SWARM_RUN_VIEW, loading: false }

/** Whether a run that nobody has seen yet belongs to who watches since then: it began later, or is alive now. */
const passesResidentGate = (
  run: Pick<SwarmRunView, 'startedAt' | 'heartbeat' | 'heartbeatExited'>,
  since: number,
  now?: number,
) => (run.startedAt !== null && run.startedAt >= since) || heartbeatLiveness(run, now).state === 'alive'

/** What was shown stays. */
const loaded = (view: SwarmRunView): SwarmRunView => (view.loading ? { ...view, loading: false } : view)

/** Since when a folder is watched, and the run that was shown of it last. */
export interface RunWatch {
  folder: string
  since: number
  shown: string | null
}

interface Options {
  /** Shows no run that had ended before the watch began. Whoever comes back with the same one goes on with it. */
  resident?: Pick<Store<RunWatch | null>, 'get' | 'set'>
  /** Keeps what it shows, and asks for nothing. */
  isResting?: boolean
}

/** Decides after each read what is shown of a folder's run. */
export function createRunGate(folder: string, resident: Options['resident']) {
  const known = resident?.get()
  let watch: RunWatch = known?.folder === folder ? known : { folder, since: Date.now(), shown: null }
  resident?.set(watch)
  return (read: RunRead) => {
    if (read === 'failed') return loaded
    const { run } = read
    if (run && run.runId !== watch.shown) {
      if (run.sourceMissing || (resident && !passesResidentGate(run, watch.since))) return NO_RUN
      watch = { ...watch, shown: run.runId }
      resident?.set(watch)
    }
    return run ?? NO_RUN
  }
}

/** Follows the swarm run of a folder. */
export function useSwarmRun(
  workingDir: string | null | undefined,
  pollMs = 500,
  { resident, isResting = false }: Options = {},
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
    const gate = createRunGate(workingDir, resident)
    return runFeedOf(workingDir).listen((read) => show(gate(read)))
  }, [workingDir, resident])

  useEffect(() => {
    if (workingDir && !isResting) return runFeedOf(workingDir).keepReading(pollMs)
  }, [workingDir, pollMs, isResting])

  return view
}
