import { extensionEntryName } from '../../../src/shared/protocol/extensions.ts'
import type { ToolInfo } from '../../../src/shared/protocol/tools.ts'
import { splitToolName } from '../../../src/shared/tool-name.ts'
import type { Area } from '../area.ts'
import type { Engine } from '../engine.ts'
import { notFound } from '../failures.ts'
import { appsOf } from '../world/apps.ts'
import { inputSchemaOf, toolsOfBuiltin } from '../world/builtin-extensions.ts'
import { tokensIn } from '../world/conversation.ts'
import type { McpEntry } from '../world/extensions.ts'
import { serverTools } from '../world/mcp.ts'

type Described = Pick<ToolInfo, 'name' | 'description' | 'inputSchema' | 'outputSchema'>

export function toolMethods({ world, servers }: Engine): Area {
  const entriesOf = (sessionId: string) => world.sessions.get(sessionId).facts.extensions
  const builtinTools = (extension: string): Described[] =>
    toolsOfBuiltin(extension).map((tool) => ({ ...tool, inputSchema: inputSchemaOf(tool) }))
  const info = (extension: string, { name, description, inputSchema, outputSchema }: Described): ToolInfo => {
    const full = `${extension}__${name}`
    const properties = (inputSchema as { properties?: object } | null)?.properties ?? {}
    return {
      name: full,
      description,
      parameters: Object.keys(properties),
      permission: world.toolRules.value[full] ?? null,
      inputSchema,
      ...(outputSchema !== undefined && { outputSchema }),
    }
  }
  const serverOf = (sessionId: string, extension: string) =>
    entriesOf(sessionId).find(
      (entry): entry is McpEntry => entry.type === 'mcp' && extensionEntryName(entry) === extension,
    )

  return {
    '_marlo/unstable/tools/list': async ({ sessionId, extensionName }) => {
      const builtin = entriesOf(sessionId).flatMap((entry) => (entry.type === 'mcp' ? [] : [entry.name]))
      const own = builtin.flatMap((name) => builtinTools(name).map((tool) => info(name, tool)))
      const servers = entriesOf(sessionId).filter((entry) => entry.type === 'mcp')
      const wanted = servers.filter((entry) => !extensionName || extensionEntryName(entry) === extensionName)
      // A server that does not answer has no tools; the others still count.
      const theirs = await Promise.all(
        wanted.map((entry) =>
          serverTools(world, entry).then(
            (tools) =>
              tools.map((tool) => info(extensionEntryName(entry), { ...tool, description: tool.description ?? '' })),
            () => [],
          ),
        ),
      )
      const tools = [...own, ...theirs.flat()]
      return { tools: extensionName ? tools.filter(({ name }) => splitToolName(name)[0] === extensionName) : tools }
    },
    '_marlo/unstable/tools/permissions/set': ({ toolPermissions }) => {
      for (const { toolName, permission } of toolPermissions) world.toolRules.value[toolName] = permission
      world.toolRules.changed()
      return {}
    },
    '_marlo/unstable/tools/call': async ({ sessionId, name, arguments: given }) => {
      const [extension, tool] = splitToolName(name)
      const entry = serverOf(sessionId, extension)
      if (entry) {
        const input = (given ?? {}) as Record<string, unknown>
        const result = await servers.use(world.sessions.get(sessionId), entry, ({ client }) =>
          client.callTool({ name: tool, arguments: input }),
        )
        return {
          content: result.content as unknown[],
          isError: result.isError === true,
          structuredContent: result.structuredContent,
          _meta: result._meta,
        }
      }
      if (!builtinTools(extension).some((known) => known.name === tool))
        throw notFound(`This chat has no tool “${name}”.`)
      const text = 'Only the model of a chat uses the built-in tools of this engine: nothing was done.'
      return { content: [{ type: 'text', text }], isError: true }
    },
    '_marlo/unstable/resources/read': async ({ sessionId, uri, extensionName }) => {
      const entry = serverOf(sessionId, extensionName)
      if (entry) {
        const session = world.sessions.get(sessionId)
        return { result: await servers.use(session, entry, ({ client }) => client.readResource({ uri })) }
      }
      const app = appsOf(world).value.apps.find((known) => known.uri === uri)
      if (!app) throw notFound(`There is no resource “${uri}”.`)
      return { result: { contents: [{ uri, mimeType: 'text/html;profile=mcp-app', text: app.text }] } }
    },
    '_marlo/unstable/diagnostics/get': ({ sessionId, level }) => {
      const { facts, entries } = world.sessions.get(sessionId)
      const { id, type, createdAt, updatedAt, messageCount, provider, model, thinkingEffort, usage, lastTurn } = facts
      const session = { id, type, createdAt, updatedAt, messageCount, provider, model, thinkingEffort, usage, lastTurn }
      const report = { engine: 'qva 4.1.9', platform: process.platform, session, tokens: tokensIn(entries) }
      return { report: level === 'full' ? { ...report, conversation: entries } : report }
    },
  }
}
