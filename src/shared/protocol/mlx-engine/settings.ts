import { method } from '../method.ts'
import {
  boolean,
  flag,
  list,
  map,
  maybe,
  number,
  type Out,
  oneOf,
  port,
  record,
  string,
  uint,
  withDefault,
  word,
} from '../schema.ts'
import { onMac } from './status.ts'

export const PromptLookupSettings = record({
  mode: maybe(oneOf('on', 'off')),
  minNgram: maybe(uint),
  maxNgram: maybe(uint),
  maxDraft: maybe(uint),
})
export type PromptLookupSettings = Out<typeof PromptLookupSettings>

/** What one model does otherwise than the engine as a whole. */
export const ModelProfile = record({
  temperature: maybe(number),
  topP: maybe(number),
  topK: maybe(uint),
  minP: maybe(number),
  repetitionPenalty: maybe(number),
  presencePenalty: maybe(number),
  frequencyPenalty: maybe(number),
  contextLimit: maybe(uint),
  /** Absent or empty: when the model has a head for it. */
  speculative: maybe(word('mtp', 'off')),
  adapterPath: maybe(string),
  /** Load the model without its eyes and ears. */
  textOnly: maybe(boolean),
  /** Keep the per-layer embeddings outside GPU memory. */
  pleOffload: maybe(boolean),
  ropeScaling: maybe(string),
  thinking: maybe(oneOf('on', 'off')),
  reasoningEffort: maybe(string),
  kvCache: maybe(oneOf('int8', 'int4')),
  promptLookup: maybe(PromptLookupSettings),
})
export type ModelProfile = Out<typeof ModelProfile>

/** The numbers under which the engine plans its memory; an absent one keeps its default. */
export const EngineMemorySettings = record({
  metalLimitGb: maybe(number),
  /** Left free for the system. */
  memoryFloorGb: maybe(number),
  prefixCacheGb: maybe(number),
  prefillStepSize: maybe(uint),
  maxContextTokens: maybe(uint),
  guardMarginGb: maybe(number),
  maxConcurrentRequests: maybe(uint),
  autoUtilizationFloor: maybe(number),
  autoUtilizationCeiling: maybe(number),
  autoHeadroomFraction: maybe(number),
  systemReserveFraction: maybe(number),
  memoryLock: maybe(word('off', 'manual', 'mount')),
  /** For a lock taken at mount; absent locks what the test measures. */
  memoryLockTokens: maybe(uint),
  memoryLockKeepUnwiredGb: maybe(number),
  memoryLockMarginGb: maybe(number),
  memoryLockYield: maybe(word('shrink', 'hold')),
})
export type EngineMemorySettings = Out<typeof EngineMemorySettings>

export const AttentionDefaults = record({
  splitkDecode: boolean,
  qsaPinLift: boolean,
  blockSparsePrefill: boolean,
  fusedPrefill: flag,
  splitSplitkDecode: flag,
})
export type AttentionDefaults = Out<typeof AttentionDefaults>

/** Switches of faster attention paths; an absent one follows `defaults`. */
export const AttentionSettings = record({
  splitkDecode: maybe(boolean),
  qsaPinLift: maybe(boolean),
  blockSparsePrefill: maybe(boolean),
  fusedPrefill: maybe(boolean),
  defaults: maybe(AttentionDefaults),
})
export type AttentionSettings = Out<typeof AttentionSettings>

export const MlxEngineSettings = record({
  modelId: maybe(string),
  modelsDir: string,
  port,
  contextLimit: maybe(uint),
  temperature: maybe(number),
  topP: maybe(number),
  topK: maybe(uint),
  minP: maybe(number),
  repetitionPenalty: maybe(number),
  presencePenalty: maybe(number),
  frequencyPenalty: maybe(number),
  servedModelName: maybe(string),
  /** Shown; the engine builds it. */
  spawnCommand: list(string),
  /** By model id. */
  modelProfiles: withDefault(map(ModelProfile), {}),
  memory: withDefault(EngineMemorySettings, {}),
  /** Absent from an engine that has no such switches. */
  attention: maybe(AttentionSettings),
})
export type MlxEngineSettings = Out<typeof MlxEngineSettings>

export const settingsMethods = {
  '_marlo/unstable/mlxEngine/settingsRead': method(onMac, { settings: MlxEngineSettings }),
  '_marlo/unstable/mlxEngine/settingsUpdate': method(
    { settings: MlxEngineSettings, ...onMac },
    { settings: MlxEngineSettings },
  ),
}
