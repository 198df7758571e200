import type { ToolInfo } from '../../../../shared/protocol/tools.ts'
import { listSessionTools } from '../../../engine/tools/session-tools.ts'

const lists = new Map<string, Promise<ToolInfo[] | undefined>>()

/** All apps of a session's extension share one request. Nothing when it fails; the next app then asks again. */
export function cachedSessionTools(sessionId: string, extensionName = ''): Promise<ToolInfo[] | undefined> {
  const key = `${sessionId}:${extensionName}`
  const list = lists.get(key) ?? listSessionTools(sessionId, extensionName).catch(() => void lists.delete(key))
  lists.set(key, list)
  return list
}
