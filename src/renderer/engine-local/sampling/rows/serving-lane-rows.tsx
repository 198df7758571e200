import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { PillSwitch } from '../../../foundation/kit/pill-switch.tsx'
import { SearchableSelect } from '../../../foundation/kit/searchable-select.tsx'
import { SettingRow } from '../../../foundation/kit/setting-row.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { profileRowMessages as messages } from './messages.ts'
import type { ProfileRowProps } from './profile-row.ts'

const SPECULATIVE_MODES = [
  { value: '', label: messages.speculativeAuto },
  { value: 'mtp', label: messages.speculativeMtp },
  { value: 'off', label: messages.speculativeOff },
]

function TextOnlyRow({ model, drafts, setDraft }: ProfileRowProps) {
  const { formatMessage } = useIntl()
  const hearsAudio = model?.hearsAudio ?? false
  const byDefault = !hearsAudio
  const isOn = drafts.textOnly ? drafts.textOnly === 'true' : byDefault
  const onText = hearsAudio ? messages.textOnlyOnAudio : messages.textOnlyOn
  const offText = hearsAudio ? messages.textOnlyOffAudio : messages.textOnlyOff
  return (
    <SettingRow label={formatMessage(messages.textOnly)} note={formatMessage(messages.textOnlyNote)}>
      <PillSwitch
        aria-label={formatMessage(messages.textOnly)}
        checked={isOn}
        onChange={(wanted) => setDraft('textOnly', wanted === byDefault ? '' : String(wanted))}
      />
      <span className={typeScale.bodyMuted}>{formatMessage(isOn ? onText : offText)}</span>
    </SettingRow>
  )
}

export function ServingLaneRows(row: ProfileRowProps) {
  const { formatMessage } = useIntl()
  const { drafts, setDraft } = row
  const modes = SPECULATIVE_MODES.map(({ value, label }) => ({ value, label: formatMessage(label) }))
  return (
    <>
      <SettingRow label={formatMessage(messages.speculative)} note={formatMessage(messages.speculativeNote)}>
        <SearchableSelect
          aria-label={formatMessage(messages.speculative)}
          placeholder={formatMessage(messages.speculativePlaceholder)}
          options={modes}
          value={modes.find(({ value }) => value === drafts.speculative.trim()) ?? modes[0]}
          onChange={({ value }) => setDraft('speculative', value)}
          className="max-w-lg"
        />
      </SettingRow>
      <SettingRow label={formatMessage(messages.adapter)} note={formatMessage(messages.adapterNote)}>
        <Input
          aria-label={formatMessage(messages.adapter)}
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
            title={formatMessage(messages.adapterClearTitle)}
            onClick={() => setDraft('adapterPath', '')}
          >
            {formatMessage(messages.fieldClear)}
          </Button>
        ) : (
          <span title={formatMessage(messages.adapterNoneTitle)} className={typeScale.meta}>
            {formatMessage(messages.adapterNone)}
          </span>
        )}
      </SettingRow>
      <TextOnlyRow {...row} />
    </>
  )
}
