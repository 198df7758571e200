import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { SamplingSource } from '../../../../shared/engine-status/engine-stats.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { SettingRow } from '../../../foundation/kit/setting-row.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { NumberStepper } from '../../number-stepper.tsx'
import type { Stepping } from '../../parse-typed-number.ts'
import { engineValueMessages as messages } from '../messages.ts'
import type { DraftField } from '../profile-to-drafts.ts'
import { profileRowMessages } from './messages.ts'
import type { ProfileRowProps } from './profile-row.ts'

export function SamplingKnobRow({
  knob,
  drafts,
  setDraft,
  engineValue,
  note,
}: ProfileRowProps & {
  knob: Stepping & { key: DraftField; label: string }
  engineValue?: { value: number; from: SamplingSource }
  note?: ReactNode
}) {
  const { formatMessage } = useIntl()
  const { key, label } = knob
  const used = engineValue && { value: String(engineValue.value), from: engineValue.from }
  return (
    <SettingRow label={label} note={note}>
      <NumberStepper
        stepping={knob}
        label={label}
        decreaseLabel={formatMessage(profileRowMessages.knobDecrease, { label })}
        increaseLabel={formatMessage(profileRowMessages.knobIncrease, { label })}
        text={drafts[key]}
        onText={(text) => setDraft(key, text)}
      />
      {drafts[key].trim() ? (
        <Button
          variant="ghost"
          size="sm"
          title={formatMessage(profileRowMessages.knobClearTitle)}
          onClick={() => setDraft(key, '')}
        >
          {formatMessage(profileRowMessages.fieldClear)}
        </Button>
      ) : used ? (
        <span
          data-testid={`mlx-sampling-engine-${key}`}
          title={formatMessage(messages.engineValueTitle, used)}
          className="text-qv-meta text-qv-ink-2"
        >
          {formatMessage(messages.engineValue, used)}
        </span>
      ) : (
        <span title={formatMessage(profileRowMessages.engineDefaultTitle)} className={typeScale.meta}>
          {formatMessage(profileRowMessages.engineDefault)}
        </span>
      )}
    </SettingRow>
  )
}
