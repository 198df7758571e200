// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { cloudEntry, nodeEntry, nodesReadOf, residenciesOf } from '../../../../shared/nodes/nodes.fixture.ts'
import { refreshNodeStatus } from '../node-status.ts'
import { useNodes } from './use-nodes.ts'

const engine = vi.hoisted(() => ({ asked: [] as string[], answers: {} as Record<string, object> }))

vi.mock('../../../engine-client/connection/engine-connection.ts', () => ({
  onConnectionOpened: () => {},
  onConnectionClosed: () => {},
  getEngineClient: async () => ({
    extMethod: async (method: string, { goal, node }: { goal?: string; node?: string }) => {
      if (goal ?? node) engine.asked.push(goal ? `plan ${goal}` : `loads ${node}`)
      return structuredClone(engine.answers[method.split('/').at(-1)!] ?? {})
    },
  }),
}))
vi.mock('../../../engine-client/providers/provider-calls.ts', () => ({
  listProvidersWithStatus: async () => {
    engine.asked.push('providers')
    return []
  },
  refreshProviderStatus: async (id: string) => {
    engine.asked.push(`connection ${id}`)
    return null
  },
}))
vi.mock('../../macs/use-macs.ts', () => ({ useMacs: () => ({ macs: [], factsOf: () => ({ models: null }) }) }))
vi.mock('../../glance/glance-push-store.ts', () => ({
  useEngineGlancePush: () => null,
  engineGlancePushStore: { get: () => null, subscribe: () => () => {} },
}))

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/** Polls the node status a few times with the given responses, and returns what else is requested in the meantime. */
async function askedAfter(answers: typeof engine.answers) {
  Object.assign(engine.answers, answers)
  refreshNodeStatus()
  for (let poll = 0; poll < 4; poll++) await act(() => vi.advanceTimersByTimeAsync(2000))
  return engine.asked.splice(0).sort()
}

it('reads the plan and the load times of a node again only after changes that affect them', async () => {
  vi.useFakeTimers()
  const endpoint = cloudEntry('endpoint', { kind: 'endpoint', provider: 'gateway' })
  const wayless = [nodeEntry('follower', { placement: { kind: 'follows' } }), cloudEntry('cloud'), endpoint]
  const withNode = (more: object) => ({
    read: nodesReadOf([...wayless, nodeEntry('a', { goal: 'longDocuments', ...more })]),
  })
  const { result } = renderHook(useNodes)
  expect(await askedAfter({ read: nodesReadOf(wayless), residency: residenciesOf({}) })).toEqual([
    'connection gateway',
    'providers',
  ])
  expect(await askedAfter(withNode({}))).toEqual(['loads a', 'plan longDocuments'])
  expect(await askedAfter(withNode({ name: 'Renamed' }))).toEqual([])
  expect(await askedAfter(withNode({ model: 'org/other' }))).toEqual(['plan longDocuments'])

  const serving = { kind: 'single' as const, macs: [], macNames: [], modelId: 'm', servedModelId: 'm' }
  const residency = residenciesOf({ follower: { kind: 'serving' }, a: { kind: 'serving' } }, { serving })
  expect(await askedAfter({ residency })).toEqual(['loads a', 'plan longDocuments'])
  const { nodes, glanceOf, servingNode } = result.current
  expect(servingNode?.def.id).toBe('a')
  expect(nodes.map((node) => glanceOf(node).state)).toEqual(['follows', 'keyMissing', 'keyMissing', 'serving'])
})
