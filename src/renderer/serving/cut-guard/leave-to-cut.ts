import { ENGINE_POLL_MS } from '../../../shared/engine-status/engine-snapshot.ts'
import {
  currentWorkFor,
  type InFlightSummary,
  inFlightSummary,
} from '../../../shared/engine-status/in-flight-summary.ts'
import type { EngineKind } from '../../../shared/engine-status/measured-runs.ts'
import type { LeaveToCut } from '../../engine/extension-client/leaves.ts'
import { readEngineActivity } from './engine-activity.ts'

/**
 * Nobody else makes one. What a person presses gets it through the cut guard, and what starts by itself once nobody is
 * being answered.
 */
const LEAVE = {} as LeaveToCut

export const ALL_ENGINES: readonly EngineKind[] = ['single', 'remote', 'distributed']

/** `decide` is told what would be cut, and calls `go` when it may be. */
export async function askToCut(
  engines: readonly EngineKind[],
  run: (leave: LeaveToCut) => unknown,
  decide: (inflight: InFlightSummary | null, go: () => unknown) => void,
): Promise<void> {
  decide(currentWorkFor(await readEngineActivity(), engines), () => run(LEAVE))
}

/** For what nobody has just asked for, such as a start after a copy. What comes may be hours later. */
export async function whenNobodyIsAnswered(): Promise<LeaveToCut> {
  while (inFlightSummary(await readEngineActivity()))
    await new Promise<void>((resolve) => setTimeout(resolve, ENGINE_POLL_MS))
  return LEAVE
}
