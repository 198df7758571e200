import { expect, it } from 'vitest'
import { chainOf, cloudEntry, nodeEntry, SPLIT, strategyOf } from '../../../../shared/nodes/nodes.fixture.ts'
import type { StrategyRoles } from '../../../../shared/protocol/nodes.ts'
import { analyseStrategyWays } from './strategy-ways.ts'

const nodes = [
  nodeEntry('a'),
  nodeEntry('twin'),
  nodeEntry('other', { model: 'org/other' }),
  nodeEntry('split', { placement: SPLIT }),
  nodeEntry('follower', { placement: { kind: 'follows' } }),
  cloudEntry('cloud'),
]
const analyse = (roles: StrategyRoles) => analyseStrategyWays(strategyOf(roles), nodes, () => null)

it('groups nodes by model and placement, and lists all other nodes separately', () => {
  const fit = analyse({ chat: chainOf('gone a twin other'), backend: chainOf('cloud split gone follower twin cloud') })
  expect(fit.ways.map((way) => way.nodes.map(({ def }) => def.id))).toEqual([['a', 'twin'], ['other'], ['split']])
  expect(fit.ways[0]!.uses).toEqual([
    { role: 'chat', rank: 2 },
    { role: 'backend', rank: 5 },
  ])
  expect(fit.swaps).toHaveLength(3)
  expect(fit).toMatchObject({ unknown: ['gone'], cloud: [nodes[5]], follows: [nodes[4]] })
})

it.each<[string, StrategyRoles, boolean]>([
  [
    'warns about reloading models if each delegated call needs another model',
    { chat: chainOf('a'), build: chainOf('other') },
    true,
  ],
  [
    'does not warn about reloading models if a build can use the model of the chat',
    { chat: chainOf('a'), build: chainOf('twin other') },
    false,
  ],
  ['does not warn about reloading models if only builds have nodes', { build: chainOf('other a') }, false],
  [
    'does not warn about reloading models if chats use a cloud model',
    { chat: chainOf('cloud a'), build: chainOf('other') },
    false,
  ],
  [
    'does not warn about reloading models if a build uses the next node when one is not loaded',
    { chat: chainOf('a'), build: chainOf('other', { ifNotLoaded: 'useNext' }) },
    false,
  ],
])('%s', (_, roles, swaps) => expect(analyse(roles).delegate !== null).toBe(swaps))

it('warns about a role that distributes its turns over two local models', () => {
  const { shareTwoWays } = analyse({
    chat: chainOf('a other'),
    build: chainOf('cloud a', { when: 'share' }),
    testing: chainOf('cloud a twin split', { when: 'overflow' }),
  })
  expect(shareTwoWays).toEqual([{ role: 'testing', when: 'overflow', a: 'A', b: 'SPLIT' }])
})
