import { ENGINE_POLL_MS } from '../../../shared/engine-status/engine-snapshot.ts'
import {
  type InFlightSummary,
  inFlightSummary,
  inFlightSummaryForEngines,
} from '../../../shared/engine-status/in-flight-summary.ts'
import type { EngineKind } from '../../../shared/engine-status/measured-runs.ts'
import type { InterruptPermit } from '../../engine-client/extension-client/interrupt-permit.ts'
import { readEngineActivity } from './engine-activity.ts'

/**
 * The permission to interrupt a response. It's only handed out here: for user actions through the interrupt guard, and
 * for automatic ones once the main process reports no response in progress.
 */
const PERMIT = {} as InterruptPermit

export const ALL_ENGINES: readonly EngineKind[] = ['single', 'remote', 'distributed']

/**
 * Calls `decide` with the work that would be interrupted, or null if there is none. `decide` then calls `go` if the
 * action may run.
 */
export async function requestInterrupt(
  engines: readonly EngineKind[],
  run: (permit: InterruptPermit) => unknown,
  decide: (inflight: InFlightSummary | null, go: () => unknown) => void,
): Promise<void> {
  decide(inFlightSummaryForEngines(await readEngineActivity(), engines), () => run(PERMIT))
}

/**
 * Waits until the main process reports no response in progress, which may take hours. If the main process can't tell,
 * this doesn't wait. Use this for actions that the user hasn't just requested, such as starting a model after it was
 * copied.
 */
export async function waitForIdleEngine(): Promise<InterruptPermit> {
  while (inFlightSummary(await readEngineActivity()))
    await new Promise<void>((resolve) => setTimeout(resolve, ENGINE_POLL_MS))
  return PERMIT
}
