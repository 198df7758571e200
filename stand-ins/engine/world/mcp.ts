import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { withoutSecrets } from '../models/provider-failure.ts'
import { type McpEntry, serverEnvironment } from './extensions.ts'
import type { World } from './world.ts'

/** A server may be fetched when it is first started. */
const CONNECT_MS = 90_000

interface ConnectOptions {
  cwd?: string
  signal?: AbortSignal
  /** Gets the client ready for what the server may ask of it. */
  prepare?: (client: Client) => void | Promise<void>
}

/** What a client can show: forms, and pages that come with a tool. */
const capabilities = {
  elicitation: { form: {} },
  extensions: { 'io.modelcontextprotocol/ui': { mimeTypes: ['text/html;profile=mcp-app'] } },
}

/** Starts or reaches an extension's server. */
export async function connect(world: World, entry: McpEntry, { cwd, signal, prepare }: ConnectOptions = {}) {
  // Loaded only now: most runs of the engine never speak with a server.
  const { Client } = await import('@modelcontextprotocol/sdk/client/index.js')
  const client = new Client({ name: 'qva', version: '4.1.9' }, { capabilities })
  await prepare?.(client)
  const transport = await transportTo(world, entry, cwd)
  let complaint = ''
  if ('stderr' in transport)
    transport.stderr?.on('data', (text) => {
      complaint = `${complaint}${text}`.slice(-2000)
    })
  try {
    await client.connect(transport, { timeout: CONNECT_MS, signal })
    return client
  } catch (error) {
    await client.close().catch(() => {})
    signal?.throwIfAborted()
    const lines = complaint.trim().split('\n')
    const reason = lines.findLast((line) => /error|not found|cannot/i.test(line)) ?? lines.at(-1)
    throw new Error(withoutSecrets(reason?.trim() || (error as Error).message, secretsOf(world, entry)))
  }
}

/**
 * Whether a server over HTTP turned a request away because it does not know the session. The protocol has 404 for that;
 * many servers say 400, with words of their own.
 */
export function isSessionLost(error: unknown): boolean {
  const { code, message = '' } = (error ?? {}) as { code?: unknown; message?: string }
  // What a server itself answers begins otherwise, so a tool that has run cannot pass for this.
  const refusal = /^(?:Streamable HTTP error: )?Error POSTing to endpoint(?: \(HTTP (\d+)\))?:/.exec(message)
  if (!refusal) return false
  const status = Number(refusal[1] ?? code)
  return status === 404 || (status === 400 && /session|not initialized/i.test(message))
}

/** The stream on which a server over HTTP answers has broken off. */
export const isStreamCut = ({ message }: Error) => /^SSE (stream disconnected|error)/.test(message)

const secretsOf = (world: World, entry: McpEntry) => [
  ...(entry.envKeys ?? []).map((name) => String(world.secrets.get(name) ?? '')),
  ...('headers' in entry.server ? entry.server.headers.map(({ value }) => value) : []),
]

/** Starts or reaches an extension's server for one piece of work, and lets it go afterwards. */
export async function withServer<T>(world: World, entry: McpEntry, use: (client: Client) => Promise<T>): Promise<T> {
  const client = await connect(world, entry)
  try {
    return await use(client)
  } finally {
    await client.close()
  }
}

async function transportTo(world: World, entry: McpEntry, cwd?: string) {
  const { server } = entry
  if ('command' in server) {
    const { getDefaultEnvironment, StdioClientTransport } = await import('@modelcontextprotocol/sdk/client/stdio.js')
    const env = { ...getDefaultEnvironment(), ...serverEnvironment(world, entry) }
    return new StdioClientTransport({ command: server.command, args: server.args, env, cwd, stderr: 'pipe' })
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
  annotations?: { readOnlyHint?: boolean }
  _meta?: Record<string, unknown>
}

/** All tools of a server, which may tell them page by page. */
export async function toolsOf(client: Client): Promise<ServerTool[]> {
  const tools: ServerTool[] = []
  let cursor: string | undefined
  do {
    const page = await client.listTools({ cursor })
    tools.push(...(page.tools as ServerTool[]))
    cursor = page.nextCursor
  } while (cursor)
  return tools
}

const listed = new Map<string, Promise<ServerTool[]>>()

/** The tools of an extension's server. It is asked once, until its entry changes. */
export function serverTools(world: World, entry: McpEntry): Promise<ServerTool[]> {
  const key = JSON.stringify([entry.server, serverEnvironment(world, entry)])
  const known = listed.get(key)
  if (known) return known
  const asked = withServer(world, entry, toolsOf)
  listed.set(key, asked)
  asked.catch(() => listed.delete(key))
  return asked
}
