import { useIntl } from 'react-intl'
import { saysTrue } from '../../../shared/stored-flag.ts'
import { useInability } from '../../serving/abilities/engine-abilities.ts'
import { useConfigSource } from '../cards/setting-sources.ts'
import { SettingsCard } from '../cards/settings-card.tsx'
import { SwitchRow } from '../cards/settings-row.tsx'
import { useShowThenPutBack } from '../cards/use-setting.ts'
import { mlxRestoreSettingsMessages as messages } from './messages.ts'

export function MlxRestoreSettings() {
  const { formatMessage } = useIntl()
  const inability = useInability('localModels')
  const { value, isRead, failure, change } = useShowThenPutBack(
    useConfigSource('MARLO_MLX_RESTORE_AT_LAUNCH', saysTrue),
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
