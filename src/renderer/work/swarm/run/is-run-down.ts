import { type Heartbeat, heartbeatLiveness } from '../../../../shared/swarm/heartbeat-liveness.ts'

/** Whether the run's engine has ended, or is silent. */
export function isRunDown(run: Heartbeat, now?: number): boolean {
  const { state } = heartbeatLiveness(run, now)
  return state === 'exited' || state === 'silent'
}
