import { isRecord } from '../../../src/shared/is-record.ts'
import type { ServerTool } from '../world/mcp.ts'

/** A server may keep a tool for the model or for its app alone. One that says nothing is for both. */
export function isVisibleTo(caller: 'model' | 'app', { _meta }: Pick<ServerTool, '_meta'>): boolean {
  const visibility = isRecord(_meta?.ui) ? _meta.ui.visibility : undefined
  return !Array.isArray(visibility) || visibility.includes(caller)
}
