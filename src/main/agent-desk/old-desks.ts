import type { VevevDeskState, VevevRosterRow } from '../../shared/agent-desk/desk-records.ts'
import { type RegisteredDesk, readVevevRegistry, rememberOf } from './desk-registry.ts'
import { renewRunner } from './run-desk.ts'
import { asSeen } from './unseen-desk.ts'

const renewing = new Set<string>()

/** Its next tick is not about to begin, if it has one. */
const isResting = (state: VevevDeskState | null) =>
  ['waiting', 'holding', 'paused'].includes(state?.status ?? '') &&
  !(Date.parse(state?.next_tick_at ?? '') < Date.now() + 1000)

/**
 * Desks that were on the roster before Vesk kept what they run. They go on unasked, and are held to what stands there now.
 * One that runs gets a runner that knows of this as soon as it rests: the old one would outlive many a Vesk.
 */
export function takeOverOldDesks(rows: readonly VevevRosterRow[]): void {
  const desks = new Map(readVevevRegistry().map((desk) => [desk.dir, desk]))
  for (const row of rows) {
    const desk = desks.get(row.dir)
    if (!desk || renewing.has(row.dir)) continue
    try {
      takeOver(desk, row)
    } catch (error) {
      console.error(`What the agent in ${row.dir} runs could not be kept:`, error)
    }
  }
}

function takeOver({ dir, shown, oldRunner }: RegisteredDesk, { manifest, pid, state }: VevevRosterRow) {
  if (shown === undefined) {
    if (manifest) rememberOf(dir, { ...asSeen(manifest, dir), oldRunner: pid ?? undefined })
  } else if (oldRunner !== undefined && oldRunner !== pid) rememberOf(dir, { oldRunner: undefined })
  else if (oldRunner !== undefined && manifest && isResting(state)) {
    renewing.add(dir)
    renewRunner(dir)
      .catch((error) => console.error(`The agent in ${dir} could not be started again:`, error))
      .finally(() => renewing.delete(dir))
  }
}
