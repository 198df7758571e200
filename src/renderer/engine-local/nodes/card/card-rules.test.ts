import { expect, it } from 'vitest'
import type { PlacementCandidate } from '../../../../shared/protocol/mlx-engine/placement.ts'
import type { Mac } from '../../../serving/macs/mac.ts'
import type { NodeLocation } from '../../../serving/nodes/node-location.ts'
import { freeMemoryTarget } from './card-rules.ts'

const macs = [
  { name: 'Studio', isSelf: true, online: true, nodeId: 'own' },
  { name: 'Studio', isSelf: false, online: true, nodeId: 'peer' },
  { name: 'Attic', isSelf: false, online: false, nodeId: 'attic' },
] as Mac[]

it.each<[NodeLocation, string | null | undefined]>([
  [{ kind: 'thisMac' }, null],
  [{ kind: 'mac', name: 'Studio' }, 'peer'],
  [{ kind: 'mac', name: 'Attic' }, undefined],
  [{ kind: 'split', count: 2 }, undefined],
])('offers to free memory only on the Mac on which the node runs: %j', (where, target) => {
  const candidate = { fit: { status: 'short' } } as PlacementCandidate
  expect(freeMemoryTarget({ state: 'cantRun', line: { kind: 'outcome', candidate }, where }, macs)?.target).toBe(target)
})
