import { defineMessages } from '../../../../i18n/define-messages.ts'

export const planningMessages = defineMessages({
  presetsLabel: { id: 'mlxMemory.presetsLabel', defaultMessage: 'Fill in starting values' },
  presetWorkstation: { id: 'mlxMemory.presetWorkstation', defaultMessage: 'Workstation' },
  presetInferenceBox: { id: 'mlxMemory.presetInferenceBox', defaultMessage: 'Inference box' },
  presetsNote: {
    id: 'mlxMemory.presetsNote',
    defaultMessage:
      'Workstation: automatic cap, floor 8% of RAM. Inference box: cap = RAM in GB minus 16 (112 GB on 128 GB), floor 4 GB. A preset only fills the fields; nothing changes until you save.',
  },
  tunablesPanel: { id: 'mlxMemory.tunablesPanel', defaultMessage: 'Engine memory' },
  advanced: { id: 'mlxMemory.advanced', defaultMessage: 'Advanced: the automatic cap and the soft reserve' },
  unsaved: { id: 'mlxMemory.unsaved', defaultMessage: 'unsaved' },
  save: { id: 'mlxMemory.save', defaultMessage: 'Save' },
  apply: { id: 'mlxMemory.apply', defaultMessage: 'Apply: restart the engine' },
  saveFailed: { id: 'mlxMemory.saveFailed', defaultMessage: 'Save failed' },
  restartNeeded: { id: 'mlxMemory.restartNeeded', defaultMessage: 'Restart needed' },
  restartNeededText: {
    id: 'mlxMemory.restartNeededText',
    defaultMessage:
      'The running engine still uses its old memory settings. Apply restarts it with these; nothing restarts on its own.',
  },
  savedStopped: {
    id: 'mlxMemory.savedStopped',
    defaultMessage:
      'Every change here needs an engine restart; the engine is not running, so they apply at its next start.',
  },
  busy: {
    id: 'mlxMemory.busy',
    defaultMessage:
      'The engine is serving {count, plural, one {# request} other {# requests}}: Apply waits until it is idle.',
  },
  invalid: { id: 'mlxMemory.invalid', defaultMessage: 'Not possible' },
  consequences: {
    id: 'mlxMemory.consequences',
    defaultMessage: 'At this cap: max context ~{tokens} tokens, {free} free for macOS and other apps.',
  },
  consequencesNoKv: {
    id: 'mlxMemory.consequencesNoKv',
    defaultMessage:
      'At this cap: {free} free for macOS and other apps. The max context shows once the engine runs and reports its KV per token.',
  },
  consequencesAuto: {
    id: 'mlxMemory.consequencesAuto',
    defaultMessage: 'Automatic cap: the engine computes it at start from the model and the context.',
  },
  capAboveWorkingSet: {
    id: 'mlxMemory.capAboveWorkingSet',
    defaultMessage:
      'The cap {cap} is above the macOS GPU working set ({ws}): macOS binds first unless the wired limit is raised (suggested {mb} MB, below).',
  },
})

export const fieldMessages = defineMessages({
  labelMetalLimitGb: { id: 'mlxMemory.label.metalLimitGb', defaultMessage: 'Engine Metal cap' },
  labelMemoryFloorGb: { id: 'mlxMemory.label.memoryFloorGb', defaultMessage: 'Free-memory floor' },
  labelPrefixCacheGb: { id: 'mlxMemory.label.prefixCacheGb', defaultMessage: 'Prefix-cache budget' },
  labelPrefillStepSize: { id: 'mlxMemory.label.prefillStepSize', defaultMessage: 'Max prefill chunk' },
  labelMaxContextTokens: { id: 'mlxMemory.label.maxContextTokens', defaultMessage: 'Max context (admitted window)' },
  labelGuardMarginGb: { id: 'mlxMemory.label.guardMarginGb', defaultMessage: 'Guard safety margin' },
  labelMaxConcurrentRequests: {
    id: 'mlxMemory.label.maxConcurrentRequests',
    defaultMessage: 'Max concurrent requests',
  },
  labelAutoUtilizationFloor: { id: 'mlxMemory.label.autoUtilizationFloor', defaultMessage: 'Auto cap floor' },
  labelAutoUtilizationCeiling: { id: 'mlxMemory.label.autoUtilizationCeiling', defaultMessage: 'Auto cap ceiling' },
  labelAutoHeadroomFraction: { id: 'mlxMemory.label.autoHeadroomFraction', defaultMessage: 'Auto headroom' },
  labelSystemReserveFraction: { id: 'mlxMemory.label.systemReserveFraction', defaultMessage: 'Soft reserve' },
  unitGb: { id: 'mlxMemory.unitGb', defaultMessage: 'GB' },
  unitTokens: { id: 'mlxMemory.unitTokens', defaultMessage: 'tokens' },
  unitRequests: { id: 'mlxMemory.unitRequests', defaultMessage: 'requests' },
  unitFraction: { id: 'mlxMemory.unitFraction', defaultMessage: 'share' },
  rangeOpen: { id: 'mlxMemory.rangeOpen', defaultMessage: 'valid: {min} or more' },
  rangeBetween: { id: 'mlxMemory.rangeBetween', defaultMessage: 'valid: {min} to {max}' },
  rangeAboveBelow: { id: 'mlxMemory.rangeAboveBelow', defaultMessage: 'valid: above {min}, up to {max}' },
  rangeBelow: { id: 'mlxMemory.rangeBelow', defaultMessage: 'valid: {min} to under {max}' },
  clear: { id: 'mlxMemory.clear', defaultMessage: 'Clear' },
  decrease: { id: 'mlxMemory.decrease', defaultMessage: 'Decrease {label}' },
  increase: { id: 'mlxMemory.increase', defaultMessage: 'Increase {label}' },
  defaultAuto: { id: 'mlxMemory.defaultAuto', defaultMessage: 'auto: the engine computes it at start' },
  defaultAutoLive: { id: 'mlxMemory.defaultAutoLive', defaultMessage: 'auto: {gb} now' },
  defaultFloor: { id: 'mlxMemory.defaultFloor', defaultMessage: 'Vesk default {gb} GB (5% of RAM)' },
  defaultEngineAuto: { id: 'mlxMemory.defaultEngineAuto', defaultMessage: 'engine auto' },
  defaultEngineAutoLive: { id: 'mlxMemory.defaultEngineAutoLive', defaultMessage: 'engine auto: {gb} now' },
  defaultValue: { id: 'mlxMemory.defaultValue', defaultMessage: 'engine default {value}' },
  defaultMarlo: { id: 'mlxMemory.defaultMarlo', defaultMessage: 'Vesk default {value}' },
  defaultContext: {
    id: 'mlxMemory.defaultContext',
    defaultMessage: "the model's configured context, else its maximum",
  },
  defaultContextLive: { id: 'mlxMemory.defaultContextLive', defaultMessage: 'engine plans {tokens} tokens now' },
  defaultMargin: { id: 'mlxMemory.defaultMargin', defaultMessage: 'auto: 2% of the ceiling' },
  problemNotNumber: { id: 'mlxMemory.problemNotNumber', defaultMessage: '{label}: not a number' },
  problemNotInteger: { id: 'mlxMemory.problemNotInteger', defaultMessage: '{label}: must be a whole number' },
  problemRange: { id: 'mlxMemory.problemRange', defaultMessage: '{label}: {range}' },
  problemCapPlusFloor: {
    id: 'mlxMemory.problemCapPlusFloor',
    defaultMessage: 'Cap {cap} GB + floor {floor} GB is more than this Mac’s {physical} GB of RAM.',
  },
  problemFloorAboveCeiling: {
    id: 'mlxMemory.problemFloorAboveCeiling',
    defaultMessage: 'Auto cap floor {floor} is above the auto cap ceiling {ceiling}.',
  },
  problemKvOverCap: {
    id: 'mlxMemory.problemKvOverCap',
    defaultMessage: 'A {tokens}-token window’s KV cache alone is {kv} GB, more than the {cap} GB cap.',
  },
  problemWeightsOverCap: {
    id: 'mlxMemory.problemWeightsOverCap',
    defaultMessage: 'The mounted model’s weights alone are {weights} GB, more than the {cap} GB cap.',
  },
})
