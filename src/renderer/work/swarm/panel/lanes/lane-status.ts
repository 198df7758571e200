import type { SwarmLane } from '../../lane-records.ts'

export type LaneStanding = SwarmLane['status'] | 'stalled'

/** Where a lane stands. One that runs while its run is down will not go on. */
export const laneStanding = (lane: SwarmLane, isRunDown: boolean): LaneStanding =>
  lane.status === 'running' && isRunDown ? 'stalled' : lane.status

const FAILURE_CHARS = 160

/** What the status icon of a lane says to whoever asks. */
export function laneStatusHint(
  standing: LaneStanding,
  { seconds, attempts = 0, failure }: { seconds: number | null; attempts?: number; failure: string },
): string {
  const tries = attempts > 1 ? ` after ${attempts} attempts` : ''
  if (standing === 'stalled') return 'Stalled — no update for over 5 minutes (the run may have been stopped or crashed)'
  if (standing === 'done') return `Completed${seconds === null ? '' : ` in ${seconds}s`}${tries}`
  if (standing === 'error') return `This task failed${tries}${failure && ` — ${failure.slice(0, FAILURE_CHARS)}`}`
  return 'Running now'
}
