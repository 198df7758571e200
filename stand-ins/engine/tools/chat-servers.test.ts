import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { EmptyResultSchema } from '@modelcontextprotocol/sdk/types.js'
import { expect, it, onTestFinished } from 'vitest'
import { type Reply, startCompatibleServer } from '../compatible-server.ts'
import { startTestEngine } from '../test-engine.ts'

/** An extension over HTTP that counts its runs, and can forget its sessions as one does that is started again. */
async function startCounter(status: number, words: string) {
  const sessions = new Map<unknown, StreamableHTTPServerTransport>()
  const counter = { runs: 0, url: '', restart: () => sessions.clear(), during: async () => {} }
  const http = createServer(async (request, response) => {
    const id = request.headers['mcp-session-id']
    if (id) return sessions.get(id)?.handleRequest(request, response) ?? response.writeHead(status).end(words)
    const transport: StreamableHTTPServerTransport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: (id) => void sessions.set(id, transport),
    })
    const server = new McpServer({ name: 'counter', version: '1' })
    server.registerTool('count', {}, async ({ sendRequest }) => {
      counter.runs += 1
      // Once this is answered, the client is known to read the stream of the call.
      await sendRequest({ method: 'ping' }, EmptyResultSchema)
      await counter.during()
      return { content: [{ type: 'text', text: `Run ${counter.runs}` }] }
    })
    await server.connect(transport)
    await transport.handleRequest(request, response)
  })
  await once(http.listen(0, '127.0.0.1'), 'listening')
  counter.url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/`
  const cut = () => http.closeAllConnections()
  onTestFinished(() => {
    cut()
    http.close()
  })
  return Object.assign(counter, { cut })
}

it.each([
  [400, 'Bad Request: No valid session ID provided'],
  [404, 'Not Found'],
])('an extension that was started again (%i) is connected again, and no tool runs twice', async (status, words) => {
  const counter = await startCounter(status, words)
  let beforeCall = () => {}
  const model = await startCompatibleServer(({ last }): Reply => {
    if (last !== 'Count') return { text: 'Done.' }
    beforeCall()
    return { calls: [{ name: 'counter__count', input: {} }] }
  })
  const engine = await startTestEngine()
  onTestFinished(async () => {
    model.stop()
    await engine.stop()
  })
  const client = await engine.connect()
  const { providerId } = await client.call('_marlo/unstable/providers/custom/create', {
    engine: 'openai_compatible',
    displayName: 'Mine',
    apiUrl: model.url,
    models: ['tiny'],
    requiresAuth: false,
  })
  await client.call('_marlo/unstable/defaults/save', { providerId, modelId: 'tiny' })
  await client.call('_marlo/unstable/config/extensions/add', {
    extension: { type: 'mcp', server: { type: 'http', name: 'counter', url: counter.url, headers: [] } },
    enabled: true,
  })
  const { sessionId } = await client.request<{ sessionId: string }>('session/new', { cwd: engine.root })
  const count = async () => {
    await client.request('session/prompt', { sessionId, prompt: [{ type: 'text', text: 'Count' }] })
    return model.asked.at(-1)!.last
  }

  expect(await count()).toBe('Run 1')
  counter.restart()
  expect(await count()).toBe('Run 2')
  // Between the list of the tools and the call.
  beforeCall = counter.restart
  expect(await count()).toBe('Run 3')
  beforeCall = () => {}

  // What an app asks, side by side.
  counter.restart()
  const call = () => client.call('_marlo/unstable/tools/call', { sessionId, name: 'counter__count', arguments: {} })
  expect(await Promise.all([call(), call()])).toMatchObject([{ isError: false }, { isError: false }])
  expect(counter.runs).toBe(5)

  counter.during = () => {
    counter.during = async () => {}
    counter.restart()
    counter.cut()
    return new Promise(() => {})
  }
  expect(await count()).toContain('Connection closed')
  expect(await count()).toBe('Run 7')
})
