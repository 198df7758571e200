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

it.each<[string, NodeLocation, string | null | undefined]>([
  ['offers to free memory on this Mac for a node that runs there', { kind: 'thisMac' }, null],
  [
    'offers to free memory on another Mac, even if it has the same name as this one',
    { kind: 'mac', name: 'Studio' },
    'peer',
  ],
  ["doesn't offer to free memory on a Mac that is offline", { kind: 'mac', name: 'Attic' }, undefined],
  ["doesn't offer to free memory for a split model", { kind: 'split', count: 2 }, undefined],
])('%s', (_, where, target) => {
  const candidate = { fit: { status: 'short' } } as PlacementCandidate
  expect(freeMemoryTarget({ state: 'cantRun', line: { kind: 'outcome', candidate }, where }, macs)?.target).toBe(target)
})
