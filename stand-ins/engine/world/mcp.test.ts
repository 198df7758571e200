import { expect, it, onTestFinished } from 'vitest'
import { builtParts } from '../../../scripts/build.mjs'
import { startTestEngine } from '../test-engine.ts'
import { isOfDocuments } from './mcp.ts'

it('starts its own copy of a server that came with Vesk and is gone, and no other', async () => {
  await builtParts('servers')
  const engine = await startTestEngine()
  onTestFinished(() => engine.stop())
  const client = await engine.connect()
  const toolsOf = async (name: string, folder: string) => {
    const args = [`/before/${folder}/quorvane-documents/src/index.cjs`]
    const server = { name, command: process.execPath, args, env: [] }
    await client.call('_marlo/unstable/config/extensions/add', { extension: { type: 'mcp', server }, enabled: true })
    const { sessionId } = await client.request<{ sessionId: string }>('session/new', { cwd: engine.root })
    return (await client.call('_marlo/unstable/tools/list', { sessionId, extensionName: name })).tools.length
  }
  expect(await toolsOf('documents', 'out/bundled-mcps')).toBeGreaterThan(0)
  expect(await toolsOf('mine', 'servers')).toBe(0)
})

it.each([
  ['/opt/vesk/bundled-mcps/quorvane-documents/src/index.cjs', true],
  // From a window on another computer.
  ['C:\\Vesk\\bundled-mcps\\quorvane-documents\\src\\index.cjs', true],
  ['bundled-mcps/quorvane-documents/src/index.cjs', false],
])('lets %s work in the folder of the chat: %s', (script, expected) => {
  expect(isOfDocuments([script])).toBe(expected)
})
