import { expect, test } from 'vitest'
import { type Heartbeat, type HeartbeatLiveness, heartbeatLiveness } from './heartbeat-liveness.ts'

const NOW = 1_000_000

test.each<[what: string, heartbeat: Heartbeat, liveness: HeartbeatLiveness]>([
  ['a run without a heartbeat as unknown', { heartbeat: null, heartbeatExited: false }, { state: 'unknown' }],
  [
    'a run as alive for 45 seconds after a heartbeat',
    { heartbeat: NOW - 45_000, heartbeatExited: false },
    { state: 'alive' },
  ],
  [
    'a run as silent after more than 45 seconds',
    { heartbeat: NOW - 45_001, heartbeatExited: false },
    { state: 'silent', since: 45_001 },
  ],
  [
    'a run that has just reported its end as exited',
    { heartbeat: NOW, heartbeatExited: true },
    { state: 'exited', at: NOW },
  ],
  [
    'a run that reported its end long ago as exited',
    { heartbeat: 5, heartbeatExited: true },
    { state: 'exited', at: 5 },
  ],
])('treats %s', (_what, heartbeat, liveness) => {
  expect(heartbeatLiveness(heartbeat, NOW)).toEqual(liveness)
})
