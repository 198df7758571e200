import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { ToolNotice, Turn } from '../turns/turn.ts'
import type { McpEntry } from '../world/extensions.ts'
import { connect } from '../world/mcp.ts'
import type { Session } from '../world/sessions.ts'
import type { World } from '../world/world.ts'

/** A server that a chat uses. What it tells and asks belongs to the call that runs. */
interface ChatServer {
  client: Client
  call?: { turn: Turn; notify: ToolNotice }
}

/**
 * The servers of the extensions that chats use. Each chat has its own, started when it is first needed, because servers
 * remember what they did; they end when nobody looks at the chat any more.
 */
export class ChatServers {
  readonly #world: World
  readonly #running = new Map<string, Map<string, Promise<ChatServer>>>()
  readonly #clients = new Set<Client>()

  constructor(world: World) {
    this.#world = world
    process.on('exit', () => {
      for (const { transport } of this.#clients) {
        const { pid } = transport as { pid?: number | null }
        if (pid) process.kill(pid)
      }
    })
  }

  of({ facts }: Session, entry: McpEntry, signal?: AbortSignal): Promise<ChatServer> {
    const servers = this.#running.get(facts.id) ?? new Map<string, Promise<ChatServer>>()
    this.#running.set(facts.id, servers)
    const key = JSON.stringify([entry.server, entry.envKeys])
    const known = servers.get(key)
    if (known) return known
    const started = this.#start(entry, facts.cwd, () => servers.delete(key), signal)
    servers.set(key, started)
    started.catch(() => servers.delete(key))
    return started
  }

  async #start(entry: McpEntry, cwd: string, ended: () => void, signal?: AbortSignal): Promise<ChatServer> {
    const server: Partial<ChatServer> = {}
    const { ElicitRequestSchema, LoggingMessageNotificationSchema } = await import('@modelcontextprotocol/sdk/types.js')
    server.client = await connect(this.#world, entry, {
      cwd,
      signal,
      prepare: (client) => {
        client.onclose = () => {
          this.#clients.delete(client)
          ended()
        }
        this.#clients.add(client)
        client.setNotificationHandler(LoggingMessageNotificationSchema, ({ params }) =>
          server.call?.notify('message', params),
        )
        client.setRequestHandler(ElicitRequestSchema, async ({ params }) => {
          if (!server.call || !('requestedSchema' in params)) return { action: 'decline' }
          const filled = await server.call.turn.askForm(params.message, params.requestedSchema)
          return filled ? { action: 'accept', content: filled as Record<string, string> } : { action: 'cancel' }
        })
      },
    })
    return server as ChatServer
  }

  /** Ends the servers of a chat; those that it still needs start again. */
  rest(sessionId: string) {
    const servers = this.#running.get(sessionId)?.values() ?? []
    this.#running.delete(sessionId)
    for (const server of servers) server.then(({ client }) => client.close()).catch(() => {})
  }
}
