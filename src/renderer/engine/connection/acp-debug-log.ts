import { isRecord } from '../../../shared/is-record.ts'
import { readStored } from '../../stores/page-storage.ts'

const isSet = (value: unknown) => value === true || value === '1'

function isOn(): boolean {
  if (isSet((globalThis as { ACP_DEBUG?: unknown }).ACP_DEBUG)) return true
  if (typeof localStorage !== 'undefined' && readStored('ACP_DEBUG')) return true
  return !!(globalThis as { process?: { env?: Record<string, string> } }).process?.env?.ACP_DEBUG
}

/**
 * Shows what goes over the wire, when somebody has asked for it. Of a message only its id and method: the rest may be a
 * key that the person has just typed.
 */
export function acpDebugLog(label: string, data?: unknown) {
  if (isOn()) console.debug(`[acp] ${label}`, isRecord(data) ? { id: data.id, method: data.method } : data)
}
