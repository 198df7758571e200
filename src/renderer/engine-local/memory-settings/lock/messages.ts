import { defineMessages } from '../../../../i18n/define-messages.ts'

export const lockSettingsMessages = defineMessages({
  title: { id: 'mlxMemoryLockSettings.title', defaultMessage: 'Memory lock' },
  intro: {
    id: 'mlxMemoryLockSettings.intro',
    defaultMessage:
      'The lock keeps memory for the model so other apps cannot take it while you work. Run the context test on the Engine tab to see how much this Mac can hold.',
  },
  estimateNote: {
    id: 'mlxMemoryLockSettings.estimateNote',
    defaultMessage:
      'Before the model has answered its first prompt, the test’s figure is an estimate. The first prompt can raise the memory the same context needs, and the lock then reserves the difference if this Mac has room. Re-test after the first prompt for the exact figure.',
  },
  modeLabel: { id: 'mlxMemoryLockSettings.modeLabel', defaultMessage: 'Memory lock' },
  modeOff: { id: 'mlxMemoryLockSettings.mode.off', defaultMessage: 'Off' },
  modeManual: { id: 'mlxMemoryLockSettings.mode.manual', defaultMessage: 'Test and lock from the Engine tab' },
  modeMount: { id: 'mlxMemoryLockSettings.mode.mount', defaultMessage: 'Lock when the model mounts' },
  tokensLabel: { id: 'mlxMemoryLockSettings.tokensLabel', defaultMessage: 'Lock size' },
  tokensDefault: { id: 'mlxMemoryLockSettings.tokensDefault', defaultMessage: 'Blank locks what the test measures.' },
  tokensMountOnly: {
    id: 'mlxMemoryLockSettings.tokensMountOnly',
    defaultMessage: 'Used only when the lock is taken at mount.',
  },
  keepLabel: { id: 'mlxMemoryLockSettings.keepLabel', defaultMessage: 'Keep unwired for macOS' },
  keepDefault: {
    id: 'mlxMemoryLockSettings.keepDefault',
    defaultMessage: 'Blank keeps the engine default of {gb} GB.',
  },
  marginLabel: { id: 'mlxMemoryLockSettings.marginLabel', defaultMessage: 'Margin' },
  marginDefault: {
    id: 'mlxMemoryLockSettings.marginDefault',
    defaultMessage:
      'The lock stays this far below the memory macOS reports as available. Blank keeps the engine default of {gb} GB.',
  },
  yieldLabel: { id: 'mlxMemoryLockSettings.yieldLabel', defaultMessage: 'When the Mac runs short' },
  yieldDefault: { id: 'mlxMemoryLockSettings.yield.default', defaultMessage: 'Engine default (give memory back)' },
  yieldShrink: { id: 'mlxMemoryLockSettings.yield.shrink', defaultMessage: 'Give memory back to macOS' },
  yieldHold: { id: 'mlxMemoryLockSettings.yield.hold', defaultMessage: 'Hold the lock' },
  holdWarning: {
    id: 'mlxMemoryLockSettings.holdWarning',
    defaultMessage:
      'Holding the lock under critical memory pressure can make macOS close other apps or freeze for a while.',
  },
  unitTokens: { id: 'mlxMemoryLockSettings.unitTokens', defaultMessage: 'tokens' },
  unitGb: { id: 'mlxMemoryLockSettings.unitGb', defaultMessage: 'GB' },
  clear: { id: 'mlxMemoryLockSettings.clear', defaultMessage: 'Clear' },
  unsaved: { id: 'mlxMemoryLockSettings.unsaved', defaultMessage: 'Unsaved' },
  save: { id: 'mlxMemoryLockSettings.save', defaultMessage: 'Save' },
  apply: { id: 'mlxMemoryLockSettings.apply', defaultMessage: 'Save & restart engine' },
  saveFailed: { id: 'mlxMemoryLockSettings.saveFailed', defaultMessage: 'Could not save the memory lock settings' },
  savedStopped: {
    id: 'mlxMemoryLockSettings.savedStopped',
    defaultMessage: 'The engine is not running: saved settings apply at its next start.',
  },
  busy: {
    id: 'mlxMemoryLockSettings.busy',
    defaultMessage:
      'The engine is answering {count, plural, one {# request} other {# requests}}; restart once it is idle.',
  },
  restartLabel: { id: 'mlxMemoryLockSettings.restartLabel', defaultMessage: 'Restart needed' },
  unsupportedLabel: { id: 'mlxMemoryLockSettings.unsupportedLabel', defaultMessage: 'Needs a newer engine' },
  unsupported: {
    id: 'mlxMemoryLockSettings.unsupported',
    defaultMessage:
      'The engine this Mac runs does not have the memory lock yet, so it stays off. It arrives with a later Vesk update.',
  },
  unsupportedOn: {
    id: 'mlxMemoryLockSettings.unsupportedOn',
    defaultMessage:
      'The memory lock is on, but the engine this Mac runs does not have it, so the model will not mount. Set it to Off and save.',
  },
  problemNotNumber: { id: 'mlxMemoryLockSettings.problemNotNumber', defaultMessage: '{label} must be a number.' },
  problemTokens: {
    id: 'mlxMemoryLockSettings.problemTokens',
    defaultMessage: 'Lock size must be a whole number of tokens, at least 1.',
  },
  problemBelowFloor: {
    id: 'mlxMemoryLockSettings.problemBelowFloor',
    defaultMessage: '{label} must be at least {gb} GB.',
  },
  problemBelowRam: {
    id: 'mlxMemoryLockSettings.problemBelowRam',
    defaultMessage: '{label} must be below this Mac’s {gb} GB of RAM.',
  },
})

export const lockMessages = defineMessages({
  title: { id: 'mlxMemoryLock.title', defaultMessage: 'Memory lock' },
  idleLine: {
    id: 'mlxMemoryLock.idleLine',
    defaultMessage:
      'The context test measures how much memory this Mac can hold for the model right now. It takes about a minute.',
  },
  test: { id: 'mlxMemoryLock.test', defaultMessage: 'Context test' },
  testing: {
    id: 'mlxMemoryLock.testing',
    defaultMessage: 'Measuring what this Mac can hold for {model}. Other apps may slow down for a moment.',
  },
  testingLabel: { id: 'mlxMemoryLock.testingLabel', defaultMessage: 'Testing' },
  result: {
    id: 'mlxMemoryLock.result',
    defaultMessage: 'You can lock {gb} GB, enough for up to {tokens} tokens of {model}.',
  },
  held: {
    id: 'mlxMemoryLock.held',
    defaultMessage:
      'The measured memory is held for {seconds} more seconds. Lock keeps it; after that it goes back to macOS.',
  },
  limitedBy: { id: 'mlxMemoryLock.limitedBy', defaultMessage: 'What limited it: {detail}.' },
  rowWeights: { id: 'mlxMemoryLock.rowWeights', defaultMessage: 'Model weights' },
  rowKv: { id: 'mlxMemoryLock.rowKv', defaultMessage: 'Context memory (KV cache)' },
  rowEngine: { id: 'mlxMemoryLock.rowEngine', defaultMessage: 'Engine memory now' },
  rowReserve: { id: 'mlxMemoryLock.rowReserve', defaultMessage: 'Reserved by the test' },
  rowRoom: { id: 'mlxMemoryLock.rowRoom', defaultMessage: 'Room macOS reported' },
  rowCeiling: { id: 'mlxMemoryLock.rowCeiling', defaultMessage: 'Engine GPU limit' },
  rowNative: { id: 'mlxMemoryLock.rowNative', defaultMessage: 'Model window' },
  rowDuration: { id: 'mlxMemoryLock.rowDuration', defaultMessage: 'Test took' },
  seconds: { id: 'mlxMemoryLock.seconds', defaultMessage: '{value} s' },
  tokensValue: { id: 'mlxMemoryLock.tokensValue', defaultMessage: '{value} tokens' },
  lock: { id: 'mlxMemoryLock.lock', defaultMessage: 'Lock' },
  retest: { id: 'mlxMemoryLock.retest', defaultMessage: 'Re-test' },
  cancel: { id: 'mlxMemoryLock.cancel', defaultMessage: 'Cancel' },
  release: { id: 'mlxMemoryLock.release', defaultMessage: 'Release' },
  locked: { id: 'mlxMemoryLock.locked', defaultMessage: 'Locked {gb} GB for up to {tokens} tokens since {time}.' },
  lockedNote: {
    id: 'mlxMemoryLock.lockedNote',
    defaultMessage:
      'Other apps cannot take this memory from the engine. Longer chats still run, without the guarantee.',
  },
  shrunk: {
    id: 'mlxMemoryLock.shrunk',
    defaultMessage:
      'macOS ran short of memory, so the lock gave some back. It now covers up to {tokens} tokens ({gb} GB). Close other apps and run the test again to lock more.',
  },
  shrunkNone: {
    id: 'mlxMemoryLock.shrunkNone',
    defaultMessage:
      'macOS ran short of memory, so the lock gave back its whole reserve. It now holds only the {gb} GB the engine is already using. Close other apps and run the test again to lock more.',
  },
  shortfall: {
    id: 'mlxMemoryLock.shortfall',
    defaultMessage:
      'The engine holds {held} GB of the {gb} GB. The other {unbacked} GB is not wired ({rule}), so other apps can still take it.',
  },
  ruleMargin: { id: 'mlxMemoryLock.ruleMargin', defaultMessage: 'the safety margin' },
  ruleKillLine: { id: 'mlxMemoryLock.ruleKillLine', defaultMessage: 'the low-memory kill line' },
  ruleKeepUnwired: { id: 'mlxMemoryLock.ruleKeepUnwired', defaultMessage: 'the memory kept free for macOS' },
  ruleMetalCeiling: { id: 'mlxMemoryLock.ruleMetalCeiling', defaultMessage: 'the engine GPU limit' },
  ruleModelWindow: { id: 'mlxMemoryLock.ruleModelWindow', defaultMessage: "the model's window" },
  rulePressure: { id: 'mlxMemoryLock.rulePressure', defaultMessage: 'memory pressure' },
  ruleSwap: { id: 'mlxMemoryLock.ruleSwap', defaultMessage: 'swapping' },
  ruleWireLimit: { id: 'mlxMemoryLock.ruleWireLimit', defaultMessage: 'the macOS wired limit' },
  ruleRepriced: { id: 'mlxMemoryLock.ruleRepriced', defaultMessage: 'the lock grew after a prompt and waits for room' },
  failed: { id: 'mlxMemoryLock.failed', defaultMessage: 'Memory lock' },
  failedFallback: {
    id: 'mlxMemoryLock.failedFallback',
    defaultMessage: 'The engine did not answer the memory lock request.',
  },
  unknown: { id: 'mlxMemoryLock.unknown', defaultMessage: 'not reported' },
})
