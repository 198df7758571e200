import { isRecord } from '../is-record.ts'

/** How the models of a build choose their words. What is missing is left to each model. */
export interface RunSampling {
  temperature?: number
  topP?: number
  topK?: number
  minP?: number
  repeatPenalty?: number
}

export const samplingKeys = [
  'temperature',
  'topP',
  'topK',
  'minP',
  'repeatPenalty',
] as const satisfies readonly (keyof RunSampling)[]

/** Its values that are numbers, or read as some. */
export function pickSamplingNumbers(value: unknown): RunSampling {
  if (!isRecord(value)) return {}
  const given = samplingKeys.filter((key) => value[key] !== undefined && value[key] !== null && value[key] !== '')
  return Object.fromEntries(
    given.map((key) => [key, Number(value[key])] as const).filter(([, number]) => Number.isFinite(number)),
  )
}
