import { defineMessages } from '../../../../i18n/define-messages.ts'

export const thinkingMessages = defineMessages({
  thinking: { id: 'mlxThinking.thinking', defaultMessage: 'Thinking' },
  auto: { id: 'mlxThinking.auto', defaultMessage: 'Auto' },
  on: { id: 'mlxThinking.on', defaultMessage: 'On' },
  off: { id: 'mlxThinking.off', defaultMessage: 'Off' },
  autoNote: {
    id: 'mlxThinking.autoNote',
    defaultMessage:
      'Auto = the engine decides (off when tools are used). Qwen3.8 Flash-Next starts with thinking on at medium effort.',
  },
  effort: { id: 'mlxThinking.effort', defaultMessage: 'Effort' },
  modelDefault: { id: 'mlxThinking.modelDefault', defaultMessage: 'Model default' },
  modelDefaultNamed: { id: 'mlxThinking.modelDefaultNamed', defaultMessage: 'Model default ({level})' },
  effortNote: {
    id: 'mlxThinking.effortNote',
    defaultMessage:
      "The levels come from this model's chat template. A session keeps the level it started with; a change applies to new sessions.",
  },
  effortIdle: { id: 'mlxThinking.effortIdle', defaultMessage: 'Thinking is off, so the effort level changes nothing.' },
  notInTemplate: { id: 'mlxThinking.notInTemplate', defaultMessage: '{level} (not in the template)' },
  noControls: {
    id: 'mlxThinking.noControls',
    defaultMessage: "This model's chat template declares no thinking controls.",
  },
  unavailable: { id: 'mlxThinking.unavailable', defaultMessage: 'Thinking controls unavailable: {reason}' },
  notReported: {
    id: 'mlxThinking.notReported',
    defaultMessage: "The engine did not report this model's thinking controls.",
  },
  notLocal: {
    id: 'mlxThinking.notLocal',
    defaultMessage: "Thinking controls need the model's chat template, and this model is not in the models folder.",
  },
})

export const kvCacheMessages = defineMessages({
  kvCache: { id: 'mlxKvCache.kvCache', defaultMessage: 'KV cache' },
  off: { id: 'mlxKvCache.off', defaultMessage: 'Off (bf16)' },
  int8: { id: 'mlxKvCache.int8', defaultMessage: '8-bit' },
  int4: { id: 'mlxKvCache.int4', defaultMessage: '4-bit' },
  offNote: {
    id: 'mlxKvCache.offNote',
    defaultMessage: "Off: the engine's bf16 cache, {bytes} KiB per token of context.",
  },
  effect: {
    id: 'mlxKvCache.effect',
    defaultMessage: '{mode}: {bytes} KiB per token instead of {bf16} KiB — the same memory holds {ratio}× the context.',
  },
  measured: {
    id: 'mlxKvCache.measured',
    defaultMessage:
      'Measured on this model ({date}): {agreement}% token agreement with bf16, {identical} of {prompts} answers identical, the buried fact {retrieval}; bf16 against itself agreed {floor}%.',
  },
  measuredDecode: {
    id: 'mlxKvCache.measuredDecode',
    defaultMessage: 'Decode speed with {context} tokens of context: {ratio}% of bf16.',
  },
  retrievalFound: { id: 'mlxKvCache.retrievalFound', defaultMessage: 'found' },
  retrievalMissed: { id: 'mlxKvCache.retrievalMissed', defaultMessage: 'MISSED' },
  notMeasured: {
    id: 'mlxKvCache.notMeasured',
    defaultMessage: 'Quality not measured on this model — compare its answers before relying on it.',
  },
  measurementUnreadable: {
    id: 'mlxKvCache.measurementUnreadable',
    defaultMessage: 'The measurement record cannot be read: {reason}',
  },
  scope: {
    id: 'mlxKvCache.scope',
    defaultMessage:
      'Only the {attention} full-attention layers grow with the context and are compressed; {state} linear-attention layers keep fixed-size state. Applies at the next mount. A split keeps a bf16 cache.',
  },
  noGroup: {
    id: 'mlxKvCache.noGroup',
    defaultMessage:
      "This model's head size ({headDim}) fits none of the engine's quantization groups, so its KV cannot be compressed.",
  },
  noAttention: {
    id: 'mlxKvCache.noAttention',
    defaultMessage: 'This model has no full-attention layers, so there is no growing KV to compress.',
  },
  unavailable: { id: 'mlxKvCache.unavailable', defaultMessage: 'KV cache compression unavailable: {reason}' },
  notLocal: {
    id: 'mlxKvCache.notLocal',
    defaultMessage: "KV cache compression needs the model's config.json, and this model is not in the models folder.",
  },
  measuredChip: { id: 'mlxKvCache.measuredChip', defaultMessage: '{agreement}% agreement' },
})

export const promptLookupMessages = defineMessages({
  promptLookup: { id: 'mlxPromptLookup.promptLookup', defaultMessage: 'Prompt lookup (n-gram)' },
  auto: { id: 'mlxPromptLookup.auto', defaultMessage: 'Auto' },
  on: { id: 'mlxPromptLookup.on', defaultMessage: 'On' },
  off: { id: 'mlxPromptLookup.off', defaultMessage: 'Off' },
  laneMtp: { id: 'mlxPromptLookup.laneMtp', defaultMessage: 'inside MTP' },
  laneSuffix: { id: 'mlxPromptLookup.laneSuffix', defaultMessage: 'suffix decoding' },
  mtpNote: {
    id: 'mlxPromptLookup.mtpNote',
    defaultMessage:
      "Copies a continuation the prompt already contains as a long draft inside MTP, verified like any draft, so the output stays the model's own. Auto keeps the engine's family default (on for Qwen3.5/3.6/3.8).",
  },
  mtpMeasured: {
    id: 'mlxPromptLookup.mtpMeasured',
    defaultMessage:
      'Measured on Qwen3.8-27B Q8: code edits 42.8 to 134.8 tok/s with 99% of copies accepted; summaries and chat gain nothing.',
  },
  suffixNote: {
    id: 'mlxPromptLookup.suffixNote',
    defaultMessage:
      'Served without MTP, so the lever drives the engine suffix decoder: greedy sampling only, one request at a time. Auto leaves it off; measured slower on Mellum, so turn it on only after comparing.',
  },
  unavailable: { id: 'mlxPromptLookup.unavailable', defaultMessage: 'Unavailable for this model: {reason}' },
  hybridReason: {
    id: 'mlxPromptLookup.hybridReason',
    defaultMessage:
      'it mixes linear-attention or SSM layers with attention and is served without an MTP head. The engine refuses suffix decoding on recurrent layers, and prompt lookup only runs inside MTP.',
  },
  unknownReason: {
    id: 'mlxPromptLookup.unknownReason',
    defaultMessage: 'Vesk cannot tell whether this model is pure attention ({error}).',
  },
  notLocal: {
    id: 'mlxPromptLookup.notLocal',
    defaultMessage:
      "Prompt lookup needs the model's folder to pick its lane, and this model is not in the models folder.",
  },
  minNgram: { id: 'mlxPromptLookup.minNgram', defaultMessage: 'Shortest n-gram' },
  maxNgram: { id: 'mlxPromptLookup.maxNgram', defaultMessage: 'Longest n-gram' },
  maxDraft: { id: 'mlxPromptLookup.maxDraft', defaultMessage: 'Longest draft (tokens)' },
  draftHint: {
    id: 'mlxPromptLookup.draftHint',
    defaultMessage:
      'Blank numbers keep the engine default. Inside MTP, 31, 63 or 95 fill whole 32-row verify tiles. Applies at the next mount.',
  },
})

export const ngramTableMessages = defineMessages({
  label: { id: 'mlxNgramTable.label', defaultMessage: 'Keep n-gram table on disk' },
  auto: { id: 'mlxNgramTable.auto', defaultMessage: 'Auto' },
  on: { id: 'mlxNgramTable.on', defaultMessage: 'On' },
  off: { id: 'mlxNgramTable.off', defaultMessage: 'Off' },
  autoOn: { id: 'mlxNgramTable.autoOn', defaultMessage: 'auto: on for this Mac' },
  autoOff: { id: 'mlxNgramTable.autoOff', defaultMessage: 'auto: off for this Mac' },
  note: {
    id: 'mlxNgramTable.note',
    defaultMessage:
      'The model reads the few rows of its 32 GB n-gram table each token needs from the SSD instead of holding the table in memory. Auto turns it on when the model would not otherwise fit this Mac. Applies at the next mount.',
  },
  measured: {
    id: 'mlxNgramTable.measured',
    defaultMessage:
      'Measured on Qwen3.8-Flash-Next (M5 Max 128 GB): 104 GB to 72 GB held, decode speed within a few percent, the same answers.',
  },
})

export const profileRowMessages = defineMessages({
  knobDecrease: { id: 'mlxEngineView.knobDecrease', defaultMessage: 'Decrease {label}' },
  knobIncrease: { id: 'mlxEngineView.knobIncrease', defaultMessage: 'Increase {label}' },
  fieldClear: { id: 'mlxEngineView.fieldClear', defaultMessage: 'Clear' },
  knobClearTitle: { id: 'mlxEngineView.knobClearTitle', defaultMessage: 'Clear — fall back to the engine default' },
  engineDefault: { id: 'mlxEngineView.engineDefault', defaultMessage: 'engine default' },
  engineDefaultTitle: {
    id: 'mlxEngineView.engineDefaultTitle',
    defaultMessage: 'No value sent — the engine uses its own default',
  },
  speculative: { id: 'mlxEngineView.speculative', defaultMessage: 'Speculative decoding' },
  speculativeNote: {
    id: 'mlxEngineView.speculativeNote',
    defaultMessage:
      'MTP drafts 3 tokens per step from the head shipped next to the trunk; the config names the model folder because the engine resolves the head from it.',
  },
  speculativePlaceholder: { id: 'mlxEngineView.speculativePlaceholder', defaultMessage: 'Auto' },
  speculativeAuto: { id: 'mlxEngineView.speculativeAuto', defaultMessage: 'Auto — MTP when the model has an MTP head' },
  speculativeMtp: {
    id: 'mlxEngineView.speculativeMtp',
    defaultMessage: 'MTP — demand it (skipped with a warning if the head is missing)',
  },
  speculativeOff: { id: 'mlxEngineView.speculativeOff', defaultMessage: 'Off — never speculate' },
  adapter: { id: 'mlxEngineView.adapter', defaultMessage: 'LoRA adapter folder' },
  adapterNote: {
    id: 'mlxEngineView.adapterNote',
    defaultMessage:
      'An mlx-lm adapter (adapter_config.json + adapters.safetensors) fused into the model at load. A folder missing either file fails the mount and says which.',
  },
  adapterClearTitle: { id: 'mlxEngineView.adapterClearTitle', defaultMessage: 'Clear — mount the bare checkpoint' },
  adapterNone: { id: 'mlxEngineView.adapterNone', defaultMessage: 'none' },
  adapterNoneTitle: {
    id: 'mlxEngineView.adapterNoneTitle',
    defaultMessage: 'No adapter — the bare checkpoint is served',
  },
  textOnly: { id: 'mlxEngineView.textOnly', defaultMessage: 'Text-only lane' },
  textOnlyNote: {
    id: 'mlxEngineView.textOnlyNote',
    defaultMessage:
      'On: a vision-bearing checkpoint (qwen3_5 with a vision config) is pinned to the text lane, which batches. A Qwen3.8-Flash checkpoint with its vision tower reads images on that same text lane, so it keeps MTP and batching with images. Off: the engine may route a vision checkpoint to its serialized single-request vision lane. A checkpoint with an audio encoder (Gemma 4, Qwen3-Omni) starts off, because audio and video attachments need that lane.',
  },
  textOnlyOn: { id: 'mlxEngineView.textOnlyOn', defaultMessage: 'on' },
  textOnlyOnAudio: {
    id: 'mlxEngineView.textOnlyOnAudio',
    defaultMessage: 'on — audio and video attachments are withheld',
  },
  textOnlyOff: { id: 'mlxEngineView.textOnlyOff', defaultMessage: 'off — vision lane allowed' },
  textOnlyOffAudio: { id: 'mlxEngineView.textOnlyOffAudio', defaultMessage: 'off — hears audio and watches video' },
})
