import type { SwarmRunEvent } from '../../../../shared/swarm/run-snapshot.ts'

/** Lists everything that the engine reported with an event. */
export const formatEventFields = ({ event: _event, ts: _ts, seq: _seq, ...fields }: SwarmRunEvent) =>
  Object.entries(fields)
    .map(([name, value]) => `${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .join(' · ')
