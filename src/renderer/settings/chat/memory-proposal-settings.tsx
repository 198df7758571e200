import { useIntl } from 'react-intl'
import { areMemoryProposalsOn } from '../../../shared/stored-flag.ts'
import { SavingInput } from '../cards/saving-input.tsx'
import { useConfigSource, useConfigTextSource } from '../cards/setting-sources.ts'
import { SettingsRow, SwitchRow } from '../cards/settings-row.tsx'
import { useConfirmedSetting, useOptimisticSetting } from '../cards/use-setting.ts'
import { memoryProposalsMessages as messages } from './messages.ts'

const READ_FAILED = 'Error reading memory proposal settings:'

export function MemoryProposalSettings() {
  const { formatMessage } = useIntl()
  const proposals = useOptimisticSetting(
    {
      ...useConfigSource('MARLO_MEMORY_PROPOSALS', areMemoryProposalsOn),
      log: { read: READ_FAILED, save: 'Error updating memory proposals:' },
    },
    formatMessage(messages.title),
  )
  const model = useConfirmedSetting(
    {
      ...useConfigTextSource('MARLO_ASSESSMENT_MODEL'),
      log: { read: READ_FAILED, save: 'Error updating assessment model:' },
    },
    formatMessage(messages.modelTitle),
  )
  return (
    <>
      <SwitchRow
        title={formatMessage(messages.title)}
        description={formatMessage(messages.description)}
        testId="memory-proposals-switch"
        checked={proposals.value}
        failure={proposals.failure}
        onChange={proposals.change}
      />
      <SettingsRow
        title={formatMessage(messages.modelTitle)}
        description={formatMessage(messages.modelDescription)}
        failure={model.failure}
        control={(labels) => (
          <SavingInput
            {...labels}
            data-testid="assessment-model-input"
            className="w-56"
            placeholder={formatMessage(messages.modelPlaceholder)}
            value={model.value}
            onSave={model.change}
          />
        )}
      />
    </>
  )
}
