import type { Mac } from './mac.ts'

/** What a Mac may let its peers do: how the roster reports each, and the engine's setting for it on this Mac. */
export const LINK_PERMISSIONS = [
  { kind: 'manage', field: 'manage_models', configKey: 'QUORVANE_LINK_ALLOW_REMOTE_EXECUTION' },
  { kind: 'chat', field: 'answer_chat', configKey: 'QUORVANE_LINK_ALLOW_CHAT_SERVING' },
  { kind: 'split', field: 'run_split', configKey: 'QUORVANE_LINK_ALLOW_DISTRIBUTED_NODE' },
] as const

export type MacPermission = (typeof LINK_PERMISSIONS)[number]['kind']

/** Null when the Mac does not say. */
export const macAllows = (mac: Mac, permission: MacPermission): boolean | null =>
  mac.allows?.[LINK_PERMISSIONS.find(({ kind }) => kind === permission)!.field] ?? null

export const macRefuses = (mac: Mac, permission: MacPermission) => !mac.isSelf && macAllows(mac, permission) === false

/** Its engine and its models can be read from here. */
export const isReachable = (mac: Mac) => mac.online && !macRefuses(mac, 'manage')

/** The permission that an engine's refusal names. */
export function refusalKindOf(text: string): MacPermission | null {
  if (/remote model management is disabled|remote execution disabled|remoteManagementDisabled/.test(text))
    return 'manage'
  if (text.includes('chatServingDisabled')) return 'chat'
  return text.includes('servingDisabled') ? 'split' : null
}
