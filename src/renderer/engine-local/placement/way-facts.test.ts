import { expect, it } from 'vitest'
import { fillMissingFields } from '../../../shared/protocol/fill-missing-fields.ts'
import { EngineModel, ModelFolderRead } from '../../../shared/protocol/mlx-engine/models.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import { EMPTY_MAC_FACTS, type MacFacts } from '../../serving/macs/mac-facts.ts'
import { findMacWithoutModel } from './way-facts.ts'

const mac = { key: 'n2', nodeId: 'n2', isSelf: false } as Mac
const way = { key: 'peer:n2', kind: 'peer', candidate: null, mac, peerNodeId: 'n2' } as const
const model = (complete: boolean) => fillMissingFields(EngineModel, { id: 'maker/Wren', complete })

it.each<[string, Partial<MacFacts>, boolean]>([
  ['is offered for a Mac whose folder is empty', { models: [] }, true],
  ['is offered for a Mac that has only a part of the model', { models: [model(false)] }, true],
  ['is not offered for a Mac that has the model', { models: [model(true)] }, false],
  ['is not offered for a Mac whose models are unknown', {}, false],
  [
    'is not offered for a Mac whose folder cannot be read',
    { models: [], modelsUnreadable: [fillMissingFields(ModelFolderRead, { path: '/shelf' })] },
    false,
  ],
])('a copy of the model %s', (_, facts, isLacking) => {
  const known = { macs: [mac], factsOf: () => ({ ...EMPTY_MAC_FACTS, ...facts }) }
  expect(findMacWithoutModel(way, 'maker/Wren', known)).toBe(isLacking ? mac : null)
})
