import { defineMessages } from '../../../../i18n/define-messages.ts'

export const wiredMessages = defineMessages({
  wiredPanel: { id: 'mlxMemory.wiredPanel', defaultMessage: 'macOS GPU wired limit' },
  wiredIntro: {
    id: 'mlxMemory.wiredIntro',
    defaultMessage:
      'How much RAM macOS lets the GPU wire, which bounds every engine on {mac}. Enable and Disable each run one command as administrator: macOS asks for the password on {mac} and Vesk never sees or stores it. The limit resets at restart unless you keep it. Metal reads it when a process starts, so an engine sees a new value at its next start.',
  },
  wiredStateRaised: { id: 'mlxMemory.wiredStateRaised', defaultMessage: 'Raised to {mb} MB' },
  wiredStateDefault: { id: 'mlxMemory.wiredStateDefault', defaultMessage: 'macOS default' },
  wiredStateKept: { id: 'mlxMemory.wiredStateKept', defaultMessage: 'Kept after restart' },
  wiredCurrent: { id: 'mlxMemory.wiredCurrent', defaultMessage: 'Now (sysctl iogpu.wired_limit_mb)' },
  wiredBoot: { id: 'mlxMemory.wiredBoot', defaultMessage: 'Boot setting (LaunchDaemon)' },
  wiredBootNone: { id: 'mlxMemory.wiredBootNone', defaultMessage: 'not installed' },
  wiredOthers: { id: 'mlxMemory.wiredOthers', defaultMessage: 'In use outside the GPU now' },
  wiredReserve: { id: 'mlxMemory.wiredReserve', defaultMessage: 'Minimum reserve for macOS' },
  wiredReserveValue: {
    id: 'mlxMemory.wiredReserveValue',
    defaultMessage: '{gib} GB (MARLO_WIRED_LIMIT_MIN_RESERVE_GIB)',
  },
  wiredValue: { id: 'mlxMemory.wiredValue', defaultMessage: 'New limit' },
  wiredRangeReserve: { id: 'mlxMemory.wiredRangeReserve', defaultMessage: 'MB ({gib} GB) · 8192 to {max}' },
  wiredKeep: { id: 'mlxMemory.wiredKeep', defaultMessage: 'macOS and other apps keep {keep} GB of {physical} GB' },
  wiredBelowReserve: {
    id: 'mlxMemory.wiredBelowReserve',
    defaultMessage:
      'Refused: that leaves {keep} GB, under the {reserve} GB minimum. The MLX engine also needs RAM outside the GPU (about 12 GB measured under load) and the kernel and system about 10 GB more. The highest allowed here is {max} MB.',
  },
  wiredBelowOthers: {
    id: 'mlxMemory.wiredBelowOthers',
    defaultMessage:
      'That leaves {keep} GB, less than {mac} uses outside the GPU right now ({others} GB) plus the {reserve} GB reserve: expect memory pressure and swapping.',
  },
  wiredInvalidValue: {
    id: 'mlxMemory.wiredInvalidValue',
    defaultMessage: 'Use a whole number from 8192 to {max} MB, or Disable for the macOS default.',
  },
  wiredSuggested: {
    id: 'mlxMemory.wiredSuggested',
    defaultMessage: 'Suggested from measurement: {mb} MB (keeps {others} GB in use now + the {reserve} GB reserve)',
  },
  wiredSuggestedLow: {
    id: 'mlxMemory.wiredSuggestedLow',
    defaultMessage:
      'The macOS default already gives the GPU {ws}: on what {mac} uses now, a raise above {mb} MB would cut into the reserve.',
  },
  wiredNoSuggestion: {
    id: 'mlxMemory.wiredNoSuggestion',
    defaultMessage: 'No raise suggested: what {mac} uses now plus the {reserve} GB reserve leaves too little to wire.',
  },
  wiredLowers: {
    id: 'mlxMemory.wiredLowers',
    defaultMessage: 'That is below the GPU working set macOS gives now ({ws}): Enable would lower it, not raise it.',
  },
  wiredUseSuggestion: { id: 'mlxMemory.wiredUseSuggestion', defaultMessage: 'Use' },
  wiredPersistLabel: { id: 'mlxMemory.wiredPersistLabel', defaultMessage: 'Keep after restart' },
  wiredPersistNote: {
    id: 'mlxMemory.wiredPersistNote',
    defaultMessage: 'Installs a LaunchDaemon that sets the value at every boot; Disable removes it.',
  },
  wiredCommand: { id: 'mlxMemory.wiredCommand', defaultMessage: 'Runs as administrator' },
  wiredEnable: { id: 'mlxMemory.wiredEnable', defaultMessage: 'Enable' },
  wiredDisable: { id: 'mlxMemory.wiredDisable', defaultMessage: 'Disable (macOS default)' },
  wiredRemove: { id: 'mlxMemory.wiredRemove', defaultMessage: 'Remove boot setting' },
  wiredRemoveNote: {
    id: 'mlxMemory.wiredRemoveNote',
    defaultMessage: 'Removing the boot setting leaves the current value until the next reboot.',
  },
  wiredWaiting: {
    id: 'mlxMemory.wiredWaiting',
    defaultMessage:
      'Waiting for the administrator prompt on {mac}: whoever is at it approves or cancels. Nothing changes until then.',
  },
  wiredDone: { id: 'mlxMemory.wiredDone', defaultMessage: 'Done' },
  wiredDoneText: { id: 'mlxMemory.wiredDoneText', defaultMessage: 'The wired limit on {mac} reads {mb} MB now.' },
  wiredDoneDefault: {
    id: 'mlxMemory.wiredDoneDefault',
    defaultMessage: 'The wired limit on {mac} is back to the macOS default.',
  },
  wiredFailed: { id: 'mlxMemory.wiredFailed', defaultMessage: 'Not changed' },
  wiredNotRaised: { id: 'mlxMemory.wiredNotRaised', defaultMessage: 'The wired limit on {mac} wasn’t raised.' },
  wiredFallback: { id: 'mlxMemory.wiredFallback', defaultMessage: 'Or run this in Terminal on {mac}:' },
})
