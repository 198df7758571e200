import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { firstFree } from '../../../src/shared/first-free.ts'

export type Worker = NonNullable<VevevManifest['surgeons']>[number]

/** A key tells the kind of a lane, so a worker whose name would say another kind goes by a longer one. */
const laneIdOf = (name: string) =>
  /^(orient|synthesis)$|-lens-/.test(name) ? `worker_${name.replaceAll('-lens-', '-lens_')}` : name

/** Two workers may have one name, or none. Their lanes and drafts are still told apart. */
export function withLaneKeys(tick: number, workers: readonly Worker[]): { worker: Worker; key: string }[] {
  const ids: string[] = []
  return workers.map((worker) => {
    const wanted = laneIdOf(worker.name || 'general')
    const id = firstFree(
      wanted,
      (each) => ids.includes(each),
      (count) => `${wanted}-${count}`,
    )
    ids.push(id)
    return { worker, key: `t${tick}-${id}` }
  })
}
