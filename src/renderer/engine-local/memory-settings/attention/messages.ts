import { defineMessages } from '../../../../i18n/define-messages.ts'

export const attentionMessages = defineMessages({
  title: { id: 'mlxAttention.title', defaultMessage: 'Attention kernels' },
  intro: {
    id: 'mlxAttention.intro',
    defaultMessage:
      'Faster attention paths on this Mac, the same for every model. The two-Mac MiMo split reads Split-K decode and Fused prefill as well; left on default, both stay off there.',
  },
  labelSplitkDecode: { id: 'mlxAttention.label.splitkDecode', defaultMessage: 'Split-K decode' },
  labelQsaPinLift: { id: 'mlxAttention.label.qsaPinLift', defaultMessage: 'Indexed attention on more Macs' },
  labelBlockSparsePrefill: { id: 'mlxAttention.label.blockSparsePrefill', defaultMessage: 'Block-sparse prefill' },
  labelFusedPrefill: { id: 'mlxAttention.label.fusedPrefill', defaultMessage: 'Fused prefill (two-Mac split)' },
  helpSplitkDecode: {
    id: 'mlxAttention.help.splitkDecode',
    defaultMessage:
      'Spreads each new token’s attention over the context across more of the GPU, to write faster in long chats.',
  },
  helpQsaPinLift: {
    id: 'mlxAttention.help.qsaPinLift',
    defaultMessage:
      'Lets models with indexed attention (Qwen3.8-Flash) use their fast route on the M3 Ultra, M3 Max and M5 Max with MLX 0.32.2 or 0.32.4. Off, only an M3 Ultra on MLX 0.32.2 uses it.',
  },
  helpBlockSparsePrefill: {
    id: 'mlxAttention.help.blockSparsePrefill',
    defaultMessage:
      'Computes attention only on the blocks that matter while an indexed-attention model reads a long prompt in.',
  },
  helpFusedPrefill: {
    id: 'mlxAttention.help.fusedPrefill',
    defaultMessage:
      'Reads a long prompt on the MiMo split with one fused attention pass, so it keeps large chunks at depth instead of slowing down. The single engine does not use it.',
  },
  defaultOn: { id: 'mlxAttention.defaultOn', defaultMessage: 'Default: on' },
  defaultOff: { id: 'mlxAttention.defaultOff', defaultMessage: 'Default: off' },
  setOn: { id: 'mlxAttention.setOn', defaultMessage: 'Set to on (default off)' },
  setOff: { id: 'mlxAttention.setOff', defaultMessage: 'Set to off (default on)' },
  setSame: { id: 'mlxAttention.setSame', defaultMessage: 'Set, same as the default' },
  useDefault: { id: 'mlxAttention.useDefault', defaultMessage: 'Use default' },
  unsaved: { id: 'mlxAttention.unsaved', defaultMessage: 'Unsaved' },
  save: { id: 'mlxAttention.save', defaultMessage: 'Save' },
  apply: { id: 'mlxAttention.apply', defaultMessage: 'Save & restart engine' },
  saveFailed: { id: 'mlxAttention.saveFailed', defaultMessage: 'Could not save the attention settings' },
  savedStopped: {
    id: 'mlxAttention.savedStopped',
    defaultMessage: 'The engine is not running: saved settings apply at its next start.',
  },
  busy: {
    id: 'mlxAttention.busy',
    defaultMessage:
      'The engine is answering {count, plural, one {# request} other {# requests}}; restart once it is idle.',
  },
  restartLabel: { id: 'mlxAttention.restartLabel', defaultMessage: 'Restart needed' },
  olderMarlo: {
    id: 'mlxAttention.olderMarlo',
    defaultMessage: 'The Vesk on this Mac predates the attention settings. Update it to change them here.',
  },
})
