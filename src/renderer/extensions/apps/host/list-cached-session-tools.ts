import type { ToolInfo } from '../../../../shared/protocol/tools.ts'
import { listSessionTools } from '../../../engine-client/tools/session-tools.ts'

const lists = new Map<string, Promise<ToolInfo[] | undefined>>()

/**
 * Lists the tools of an extension in a session. All apps of the extension share one request. Resolves to undefined if
 * the request fails. The next app then tries again.
 */
export function listCachedSessionTools(sessionId: string, extensionName = ''): Promise<ToolInfo[] | undefined> {
  const key = `${sessionId}:${extensionName}`
  const list = lists.get(key) ?? listSessionTools(sessionId, extensionName).catch(() => void lists.delete(key))
  lists.set(key, list)
  return list
}
