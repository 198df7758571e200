import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { readThinkingEffort } from '../../engine/configuration/defaults.ts'
import { FormField } from '../../foundation/kit/form-field.tsx'
import { ThemedSelect } from '../../foundation/kit/themed-select.tsx'
import type { ThinkingEffort } from '../../foundation/models/predefined-models.ts'
import { switchModelModalMessages as messages } from './messages.ts'

const efforts = [
  ['off', messages.thinkingEffortOff],
  ['low', messages.claudeEffortLow],
  ['medium', messages.claudeEffortMedium],
  ['high', messages.claudeEffortHigh],
  ['max', messages.claudeEffortMax],
] as const

/** How much models think, as it was chosen last. Undefined while nobody has chosen. */
export function useThinkingEffort() {
  const [effort, setEffort] = useState<ThinkingEffort>()
  useEffect(() => {
    readThinkingEffort().then(
      (stored) => stored && setEffort((chosen) => chosen ?? (stored as ThinkingEffort)),
      (error) => console.warn('Could not read thinking effort, using default:', error),
    )
  }, [])
  return [effort, setEffort] as const
}

export function ThinkingEffortField({
  effort = 'off',
  onChange,
}: {
  effort: ThinkingEffort | undefined
  onChange: (effort: ThinkingEffort) => void
}) {
  const { formatMessage } = useIntl()
  const options = efforts.map(([value, label]) => ({ value, label: formatMessage(label) }))
  return (
    <FormField label={formatMessage(messages.thinkingEffort)}>
      {({ id }) => (
        <ThemedSelect
          inputId={id}
          isSearchable={false}
          options={options}
          value={options.find(({ value }) => value === effort)}
          placeholder={formatMessage(messages.selectEffortLevel)}
          onChange={(option) => option && onChange(option.value)}
        />
      )}
    </FormField>
  )
}
