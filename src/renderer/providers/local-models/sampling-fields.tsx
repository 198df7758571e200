import { useIntl } from 'react-intl'
import type { SamplingConfig } from '../../../shared/protocol/local-inference.ts'
import { INITIAL_SAMPLING } from './local-model-defaults.ts'
import { modelSettingsMessages as messages } from './messages.ts'
import { NumberSettingField, SelectSettingRow } from './setting-fields.tsx'

const STRATEGIES: { value: SamplingConfig['type']; label: string }[] = [
  { value: 'Greedy', label: 'Greedy' },
  { value: 'Temperature', label: 'Temperature' },
  { value: 'MirostatV2', label: 'Mirostat v2' },
]

const FRACTION_RANGE = { max: 1, step: 0.01 }

export function SamplingFields({
  sampling,
  onChange,
}: {
  sampling: SamplingConfig
  onChange: (sampling: SamplingConfig) => void
}) {
  const { formatMessage } = useIntl()
  const parameter = <Kind extends SamplingConfig, Key extends keyof Kind>(of: Kind, key: Key) => ({
    value: of[key],
    onChange: (value: number) => onChange({ ...of, [key]: value }),
  })
  return (
    <>
      <SelectSettingRow
        label={formatMessage(messages.samplingStrategy)}
        options={STRATEGIES}
        value={sampling.type}
        onChange={(type) => onChange(INITIAL_SAMPLING[type])}
      />
      {sampling.type === 'Temperature' && (
        <>
          <NumberSettingField
            label={formatMessage(messages.temperature)}
            max={2}
            step={0.05}
            {...parameter(sampling, 'temperature')}
          />
          <NumberSettingField label={formatMessage(messages.topK)} {...parameter(sampling, 'topK')} />
          <NumberSettingField
            label={formatMessage(messages.topP)}
            {...FRACTION_RANGE}
            {...parameter(sampling, 'topP')}
          />
          <NumberSettingField
            label={formatMessage(messages.minP)}
            {...FRACTION_RANGE}
            {...parameter(sampling, 'minP')}
          />
        </>
      )}
      {sampling.type === 'MirostatV2' && (
        <>
          <NumberSettingField
            label={formatMessage(messages.tauTargetEntropy)}
            step={0.1}
            {...parameter(sampling, 'tau')}
          />
          <NumberSettingField
            label={formatMessage(messages.etaLearningRate)}
            {...FRACTION_RANGE}
            {...parameter(sampling, 'eta')}
          />
        </>
      )}
      {sampling.type !== 'Greedy' && (
        <NumberSettingField
          label={formatMessage(messages.seed)}
          placeholder="Random"
          {...parameter(sampling, 'seed')}
          onClear={() => onChange({ ...sampling, seed: null })}
        />
      )}
    </>
  )
}
