import { type IntlShape, useIntl } from 'react-intl'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { SettingRow } from '../../../foundation/kit/setting-row.tsx'
import type { DraftField } from '../profile-to-drafts.ts'
import { AutoOnOff } from './auto-on-off.tsx'
import { promptLookupMessages as messages } from './messages.ts'
import type { ProfileRowProps } from './profile-row.ts'
import { type PromptLookupLane, promptLookupLane } from './prompt-lookup-lane.ts'
import { SamplingKnobRow } from './sampling-knob-row.tsx'

function promptLookupNotes({ formatMessage }: IntlShape, lane: PromptLookupLane): string[] {
  if (lane.kind !== 'unavailable')
    return lane.kind === 'mtp'
      ? [formatMessage(messages.mtpNote), formatMessage(messages.mtpMeasured)]
      : [formatMessage(messages.suffixNote)]
  const reason =
    lane.reason === 'hybrid'
      ? formatMessage(messages.hybridReason)
      : formatMessage(messages.unknownReason, { error: lane.reason })
  return [formatMessage(messages.unavailable, { reason })]
}

const renderNote = (line: string) => (
  <p key={line} data-testid="mlx-pl-note">
    {line}
  </p>
)

const createCountKnob = (key: DraftField, label: string) => ({ key, label, step: 1, integer: true })

export function PromptLookupRows(row: ProfileRowProps) {
  const intl = useIntl()
  const { formatMessage } = intl
  const { model, drafts, setDraft } = row
  const label = formatMessage(messages.promptLookup)
  if (!model) return <SettingRow label={label} note={renderNote(formatMessage(messages.notLocal))} />

  const lane = promptLookupLane(model, drafts.speculative)
  const isAvailable = lane.kind !== 'unavailable'
  return (
    <>
      <SettingRow label={label} note={promptLookupNotes(intl, lane).map(renderNote)}>
        <AutoOnOff
          label={label}
          messages={messages}
          testIdPrefix="mlx-pl"
          draft={drafts.promptLookupMode}
          onChange={(draft) => setDraft('promptLookupMode', draft)}
          isUnavailable={!isAvailable}
        />
        {isAvailable && (
          <Chip tone="accent">{formatMessage(lane.kind === 'mtp' ? messages.laneMtp : messages.laneSuffix)}</Chip>
        )}
      </SettingRow>
      {lane.kind === 'mtp' && (
        <SamplingKnobRow {...row} knob={createCountKnob('promptLookupMinNgram', formatMessage(messages.minNgram))} />
      )}
      {isAvailable && (
        <>
          <SamplingKnobRow {...row} knob={createCountKnob('promptLookupMaxNgram', formatMessage(messages.maxNgram))} />
          <SamplingKnobRow
            {...row}
            knob={createCountKnob('promptLookupMaxDraft', formatMessage(messages.maxDraft))}
            note={<p data-testid="mlx-pl-hint">{formatMessage(messages.draftHint)}</p>}
          />
        </>
      )}
    </>
  )
}
