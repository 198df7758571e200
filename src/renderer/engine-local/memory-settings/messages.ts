import { defineMessages } from '../../../i18n/define-messages.ts'

export const memoryMessages = defineMessages({
  intro: {
    id: 'mlxMemory.intro',
    defaultMessage:
      'Every memory number the engine plans under on this Mac. A blank field keeps the default shown beside it. These settings live on the Mac they belong to.',
  },
  readFailed: { id: 'mlxMemory.readFailed', defaultMessage: 'Could not read this Mac’s memory' },
  needsEngine: {
    id: 'mlxMemory.needsEngine',
    defaultMessage:
      'This Mac launches {launcher}. The fields marked qv.20 need Zelto-MLX v0.14.3-qv.20 or newer: a start with any of them set is refused by name.',
  },
  needsAnyEngine: {
    id: 'mlxMemory.needsAnyEngine',
    defaultMessage:
      'This Mac has no engine that runs models. The fields marked qv.20 need Zelto-MLX v0.14.3-qv.20 or newer.',
  },
  needsEngineChip: { id: 'mlxMemory.needsEngineChip', defaultMessage: 'qv.20' },
  livePanel: { id: 'mlxMemory.livePanel', defaultMessage: 'Memory now' },
  livePhysical: { id: 'mlxMemory.livePhysical', defaultMessage: 'Physical RAM' },
  liveWorkingSet: { id: 'mlxMemory.liveWorkingSet', defaultMessage: 'macOS GPU working set' },
  liveWired: { id: 'mlxMemory.liveWired', defaultMessage: 'macOS GPU wired limit' },
  liveCap: { id: 'mlxMemory.liveCap', defaultMessage: 'Engine cap' },
  liveCapValue: { id: 'mlxMemory.liveCapValue', defaultMessage: '{gb} · {source} · bound by {binding}' },
  liveActive: { id: 'mlxMemory.liveActive', defaultMessage: 'Engine active / peak' },
  liveOthers: { id: 'mlxMemory.liveOthers', defaultMessage: 'Other apps + macOS + the engine outside the GPU' },
  liveOthersValue: { id: 'mlxMemory.liveOthersValue', defaultMessage: '{gb} (engine outside the GPU: {engine})' },
  liveFileCache: {
    id: 'mlxMemory.liveFileCache',
    defaultMessage: 'File cache (macOS frees it on demand; not counted)',
  },
  liveFree: { id: 'mlxMemory.liveFree', defaultMessage: 'Free' },
  liveKv: { id: 'mlxMemory.liveKv', defaultMessage: 'KV cache per token' },
  liveKvValue: { id: 'mlxMemory.liveKvValue', defaultMessage: '{bytes} bytes · {gbPer100k} GB per 100k tokens' },
  liveMaxContext: { id: 'mlxMemory.liveMaxContext', defaultMessage: 'Max context at the ceiling' },
  liveUnknown: { id: 'mlxMemory.liveUnknown', defaultMessage: 'not reported' },
  liveEngineStopped: { id: 'mlxMemory.liveEngineStopped', defaultMessage: 'engine not running' },
  wiredDefault: { id: 'mlxMemory.wiredDefault', defaultMessage: '0 (macOS default)' },
  bindingEngine: { id: 'mlxMemory.bindingEngine', defaultMessage: 'the engine cap' },
  bindingMacos: { id: 'mlxMemory.bindingMacos', defaultMessage: 'the macOS working set' },
  bindingFloor: { id: 'mlxMemory.bindingFloor', defaultMessage: 'the free-memory floor' },
})
