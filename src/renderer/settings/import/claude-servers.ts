import { textOrAbsent } from '../../../shared/checks.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { parseJson } from '../../../shared/parsed-json.ts'
import { textOf } from './source-files.ts'

export interface ClaudeMcpServer {
  name: string
  transport: 'stdio' | 'http' | 'sse'
  command?: string
  args: string[]
  url?: string
  headers: Record<string, string>
  envValues: Record<string, string>
  supported: boolean
}

const textsIn = (map: unknown) =>
  Object.fromEntries(Object.entries(isRecord(map) ? map : {}).map(([key, value]) => [key, String(value ?? '')]))

function toServer(name: string, member: unknown): ClaudeMcpServer {
  const given = isRecord(member) ? member : {}
  const [type, command, url] = [
    textOrAbsent(given.type)?.toLowerCase(),
    textOrAbsent(given.command),
    textOrAbsent(given.url),
  ]
  const isHttp = type === 'http' || (url !== undefined && type !== 'stdio')
  const transport = type === 'sse' ? 'sse' : isHttp ? 'http' : 'stdio'
  return {
    name,
    transport,
    command,
    args: Array.isArray(given.args) ? given.args.map(String) : [],
    url,
    headers: textsIn(given.headers),
    envValues: textsIn(given.env),
    supported: transport !== 'sse' && Boolean((isHttp ? url : command)?.trim()),
  }
}

export function parseClaudeMcpServers(text: string): { servers: ClaudeMcpServer[]; parseError: boolean } {
  try {
    const listed: unknown = text ? parseJson(text)?.mcpServers : undefined
    const members = Object.entries(isRecord(listed) ? listed : {})
    return { servers: members.map(([name, member]) => toServer(name, member)), parseError: false }
  } catch {
    // The parser's message quotes the file, which holds tokens.
    return { servers: [], parseError: true }
  }
}

export const readClaudeMcpServers = async () => parseClaudeMcpServers((await textOf('~/.claude.json')) ?? '')
