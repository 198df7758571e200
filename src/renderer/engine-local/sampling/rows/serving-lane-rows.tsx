import { Button } from '../../../foundation/kit/button.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { PillSwitch } from '../../../foundation/kit/pill-switch.tsx'
import { SearchableSelect } from '../../../foundation/kit/searchable-select.tsx'
import { SettingRow } from '../../../foundation/kit/setting-row.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import type { ProfileRowProps } from './profile-row.ts'

const SPECULATIVE_MODES = [
  { value: '', label: 'Auto — MTP when the model has an MTP head' },
  { value: 'mtp', label: 'MTP — demand it (skipped with a warning if the head is missing)' },
  { value: 'off', label: 'Off — never speculate' },
]

function TextOnlyRow({ model, drafts, setDraft }: ProfileRowProps) {
  const hearsAudio = model?.hearsAudio ?? false
  const byDefault = !hearsAudio
  const isOn = drafts.textOnly ? drafts.textOnly === 'true' : byDefault
  const onText = hearsAudio ? 'on — audio and video attachments are withheld' : 'on'
  const offText = hearsAudio ? 'off — hears audio and watches video' : 'off — vision lane allowed'
  return (
    <SettingRow
      label="Text-only lane"
      note="On: a vision-bearing checkpoint (qwen3_5 with a vision config) is pinned to the text lane, which batches. A Qwen3.8-Flash checkpoint with its vision tower reads images on that same text lane, so it keeps MTP and batching with images. Off: the engine may route a vision checkpoint to its serialized single-request vision lane. A checkpoint with an audio encoder (Gemma 4, Qwen3-Omni) starts off, because audio and video attachments need that lane."
    >
      <PillSwitch
        aria-label="Text-only lane"
        checked={isOn}
        onChange={(wanted) => setDraft('textOnly', wanted === byDefault ? '' : String(wanted))}
      />
      <span className={typeScale.bodyMuted}>{isOn ? onText : offText}</span>
    </SettingRow>
  )
}

export function ServingLaneRows(row: ProfileRowProps) {
  const { drafts, setDraft } = row
  return (
    <>
      <SettingRow
        label="Speculative decoding"
        note="MTP drafts 3 tokens per step from the head shipped next to the trunk; the config names the model folder because the engine resolves the head from it."
      >
        <SearchableSelect
          aria-label="Speculative decoding"
          placeholder="Auto"
          options={SPECULATIVE_MODES}
          value={SPECULATIVE_MODES.find(({ value }) => value === drafts.speculative.trim()) ?? SPECULATIVE_MODES[0]}
          onChange={({ value }) => setDraft('speculative', value)}
          className="max-w-lg"
        />
      </SettingRow>
      <SettingRow
        label="LoRA adapter folder"
        note="An mlx-lm adapter (adapter_config.json + adapters.safetensors) fused into the model at load. A folder missing either file fails the mount and says which."
      >
        <Input
          aria-label="LoRA adapter folder"
          placeholder="~/adapters/my-lora"
          spellCheck={false}
          value={drafts.adapterPath}
          onChange={({ target }) => setDraft('adapterPath', target.value)}
          className="w-[min(28rem,100%-4rem)] font-mono text-qv-mono"
        />
        {drafts.adapterPath.trim() ? (
          <Button
            variant="ghost"
            size="sm"
            title="Clear — mount the bare checkpoint"
            onClick={() => setDraft('adapterPath', '')}
          >
            Clear
          </Button>
        ) : (
          <span title="No adapter — the bare checkpoint is served" className={typeScale.meta}>
            none
          </span>
        )}
      </SettingRow>
      <TextOnlyRow {...row} />
    </>
  )
}
