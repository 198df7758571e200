import { expect, onTestFinished, test } from 'vitest'
import { startTestEngine } from '../../../engine/test-engine.ts'
import { MODELS, STUDIO_ID, THIS_MAC_ID } from '../macs/model-ids.ts'

async function start() {
  const running = { engine: await startTestEngine({ VESK_PRACTICE: '1' }) }
  onTestFinished(() => running.engine.stop())
  return Object.assign(running, { client: await running.engine.connect() })
}

test('stays disconnected from other Macs after a restart if the user disconnected this Mac', async () => {
  const world = await start()
  const route = async () => (await world.client.call('_marlo/unstable/mlxEngine/remoteSingleStatus', {})).status.state
  await world.engine.order({
    do: 'set',
    parts: { 'mac-studio': { pace: 0 }, 'across-macs': { routes: MODELS.studioOnly } },
  })
  const serving = async () => (await world.client.call('_marlo/unstable/nodes/residency', {})).serving?.kind
  await expect.poll(route).toBe('ready')
  expect(await serving()).toBe('remoteSingle')
  await world.client.call('_marlo/unstable/quorvaneLink/disconnect', {})
  expect([await route(), await serving()]).toEqual(['off', undefined])
  world.engine = await world.engine.restart()
  const client = await world.engine.connect()
  expect(await client.call('_marlo/unstable/quorvaneLink/status', {})).toMatchObject({ auth: { state: 'loggedIn' } })
  await expect(client.call('_marlo/unstable/mlxEngine/memoryHolders', { nodeId: STUDIO_ID })).rejects.toBeDefined()
  await client.call('_marlo/unstable/quorvaneLink/connect', {})
  expect((await client.call('_marlo/unstable/quorvaneLink/nodes', {})).peers).toMatchObject([{ node_id: STUDIO_ID }])
})

test('queues a job if no Mac has room, and starts the job when a Mac has', async () => {
  const { engine, client } = await start()
  await engine.order({ do: 'set', parts: { jobs: { seconds: 3600 } } })
  const job = { kind: 'shell', command: 'make', heavy: true, need_mem_gb: 60 }
  const submit = () => client.call('_marlo/unstable/quorvaneLink/jobsSubmit', { job })
  expect(await submit()).toMatchObject({ nodeId: STUDIO_ID, jobId: 'job-1' })
  expect(await submit()).toMatchObject({ nodeId: THIS_MAC_ID, queued: true, queuePosition: 1 })

  const waiting = () =>
    client.call('_marlo/unstable/quorvaneLink/jobsGet', { targetNodeId: THIS_MAC_ID, jobId: 'job-2' })
  expect((await waiting()).job.queue?.refusals).toHaveLength(2)
  await client.call('_marlo/unstable/quorvaneLink/jobsCancel', { targetNodeId: STUDIO_ID, jobId: 'job-1' })
  expect((await waiting()).job).toMatchObject({ state: 'placed', placed_on: { node_id: STUDIO_ID } })
})

test('frees memory for a model by quitting the suggested apps, but no protected app', async () => {
  const { client } = await start()
  const fitModelId = MODELS.studioOnly
  const { verdict } = await client.call('_marlo/unstable/mlxEngine/memoryHolders', { fitModelId })
  expect(verdict?.kind).toBe('fitsWithApps')
  const request = { fitModelId, marloOwned: true, quitApps: verdict?.appsToQuit }
  const spared = await client.call('_marlo/unstable/mlxEngine/memoryFree', { ...request, neverTouch: ['example'] })
  expect([spared.items.at(-1)?.refusalCode, spared.fit?.verdict]).toEqual(['protected', 'block'])
  expect((await client.call('_marlo/unstable/mlxEngine/memoryFree', request)).fit?.verdict).not.toBe('block')
})
