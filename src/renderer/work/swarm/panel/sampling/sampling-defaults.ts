import { parsedJson } from '../../../../../shared/parsed-json.ts'
import { changePool } from '../../../../serving/pool/pool-client.ts'
import { readStored, writeStoredJson } from '../../../../stores/page-storage.ts'
import { type SwarmSampling, sanitizeSwarmSampling } from './swarm-sampling.ts'

const KEY = 'swarmSamplingDefaults'

/** The values that a person wants new builds to begin with. */
export const readSamplingDefaults = (): SwarmSampling => sanitizeSwarmSampling(parsedJson(readStored(KEY) ?? ''))

const writeSamplingDefaults = (sampling: SwarmSampling): void => writeStoredJson(KEY, sanitizeSwarmSampling(sampling))

/** Also tells the engine, in the swarm's settings; these hold its pool, so they are written only after a good read. */
export function saveSamplingDefaults(sampling: SwarmSampling): void {
  const { temperature, topP, topK, minP, repeatPenalty } = sanitizeSwarmSampling(sampling)
  writeSamplingDefaults(sampling)
  changePool((pool) => ({
    ...pool,
    temperature: temperature ?? null,
    top_p: topP ?? null,
    top_k: topK ?? null,
    min_p: minP ?? null,
    repeat_penalty: repeatPenalty ?? null,
  })).catch((error) => console.warn('The engine was not told of the sampling defaults:', error))
}
