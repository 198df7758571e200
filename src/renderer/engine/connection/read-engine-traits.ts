import { isRecord } from '../../../shared/is-record.ts'
import { getInitializeResponse } from './engine-connection.ts'

/** What the engine has said of itself beyond the protocol's capabilities. Its members are not checked. */
export async function readEngineTraits(): Promise<Record<string, unknown>> {
  const traits = (await getInitializeResponse()).vevevCapabilities?._meta?.marlo
  return isRecord(traits) ? traits : {}
}
