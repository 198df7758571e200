import { isRecord } from '../../../shared/is-record.ts'
import { getInitializeResponse } from './engine-connection.ts'

/** What the engine reports about itself beyond the capabilities in the protocol. Its members aren't validated. */
export async function readEngineTraits(): Promise<Record<string, unknown>> {
  const traits = (await getInitializeResponse()).vevevCapabilities?._meta?.marlo
  return isRecord(traits) ? traits : {}
}
