import { useIntl } from 'react-intl'
import { isStoredTrue } from '../../../shared/stored-flag.ts'
import { useUnsupportedReason } from '../../serving/abilities/engine-abilities.ts'
import { useConfigSource } from '../cards/setting-sources.ts'
import { SettingsCard } from '../cards/settings-card.tsx'
import { SwitchRow } from '../cards/settings-row.tsx'
import { useOptimisticSetting } from '../cards/use-setting.ts'
import { mlxRestoreSettingsMessages as messages } from './messages.ts'

export function MlxRestoreSettings() {
  const { formatMessage } = useIntl()
  const inability = useUnsupportedReason('localModels')
  const { value, isRead, failure, change } = useOptimisticSetting(
    useConfigSource('MARLO_MLX_RESTORE_AT_LAUNCH', isStoredTrue),
    formatMessage(messages.restore),
  )
  return (
    <SettingsCard
      data-testid="mlx-restore-settings"
      title={formatMessage(messages.title)}
      description={formatMessage(messages.description)}
    >
      <SwitchRow
        testId="mlx-restore-at-launch-switch"
        title={formatMessage(messages.restore)}
        description={inability ?? formatMessage(messages.restoreDesc)}
        checked={value && failure?.of !== 'read'}
        disabled={!isRead || (!value && inability !== undefined)}
        failure={failure}
        onChange={change}
      />
    </SettingsCard>
  )
}
