import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { type McpEntry, serverEnvironment } from './extensions.ts'
import type { World } from './world.ts'

const CONNECT_MS = 20_000

/** Starts or reaches an extension's server for one piece of work, and lets it go afterwards. */
export async function withServer<T>(world: World, entry: McpEntry, use: (client: Client) => Promise<T>): Promise<T> {
  // Loaded only now: most runs of the engine never speak with a server.
  const { Client } = await import('@modelcontextprotocol/sdk/client/index.js')
  const client = new Client({ name: 'qva', version: '4.1.9' })
  try {
    await client.connect(await transportTo(world, entry), { timeout: CONNECT_MS })
    return await use(client)
  } finally {
    await client.close()
  }
}

async function transportTo(world: World, entry: McpEntry) {
  const { server } = entry
  if ('command' in server) {
    const { getDefaultEnvironment, StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js')
    const env = { ...getDefaultEnvironment(), ...serverEnvironment(world, entry) }
    return new StdioClientTransport({ command: server.command, args: server.args, env, stderr: 'ignore' })
  }
  if (!('url' in server)) throw new Error(`The extension “${server.name}” names no server that this engine can reach.`)
  const requestInit = { headers: Object.fromEntries(server.headers.map(({ name, value }) => [name, value])) }
  if (server.type === 'sse') {
    const { SSEClientTransport } = await import('@modelcontextprotocol/sdk/client/sse.js')
    return new SSEClientTransport(new URL(server.url), { requestInit })
  }
  const { StreamableHTTPClientTransport } = await import('@modelcontextprotocol/sdk/client/streamableHttp.js')
  return new StreamableHTTPClientTransport(new URL(server.url), { requestInit })
}

export interface ServerTool {
  name: string
  description?: string
  inputSchema: Record<string, unknown>
  outputSchema?: unknown
}

const listed = new Map<string, Promise<ServerTool[]>>()

/** The tools of an extension's server. It is asked once, until its entry changes. */
export function serverTools(world: World, entry: McpEntry): Promise<ServerTool[]> {
  const key = JSON.stringify([entry.server, serverEnvironment(world, entry)])
  const known = listed.get(key)
  if (known) return known
  const asked = withServer(world, entry, async (client) => (await client.listTools()).tools as ServerTool[])
  listed.set(key, asked)
  asked.catch(() => listed.delete(key))
  return asked
}
