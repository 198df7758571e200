import { expect, onTestFinished, test } from 'vitest'
import { NO_MOUNT } from '../macs/this-computer.ts'
import { startTestEngine } from '../test-engine.ts'

test('reports that it can’t run local models, and refuses to split, copy or measure one', async () => {
  const engine = await startTestEngine()
  onTestFinished(engine.stop)
  const client = await engine.connect()
  const modelId = 'some/model'

  const { plans, nodes } = await client.call('_marlo/unstable/mlxEngine/placementPlan', { modelId })
  expect(nodes).toHaveLength(1)
  expect(plans[0]!.best).toBeUndefined()
  expect(plans[0]!.candidates).toMatchObject([
    { id: 'single:local', supported: false, action: { kind: 'unavailable', reason: NO_MOUNT } },
  ])
  expect(plans[0]!.candidates[0]!.speed).toEqual({ basis: [] })

  const asked = { modelId, peer: 'other', targetNodeId: 'other', placementId: 'single:local' }
  for (const verb of ['distributedStart', 'remoteSingleStart', 'replicate', 'measureSpeed'])
    await expect(client.request(`_marlo/unstable/mlxEngine/${verb}`, asked), verb).rejects.toMatchObject({
      message: expect.stringMatching(/^This engine /),
    })
})
