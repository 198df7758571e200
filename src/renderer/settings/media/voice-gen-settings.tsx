import { useIntl } from 'react-intl'
import { readVoiceGenModels } from '../../engine-client/media/voice-gen-client.ts'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import { Chip } from '../../foundation/kit/chip.tsx'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { SettingsCard } from '../cards/settings-card.tsx'
import { SettingsItem } from '../cards/settings-item.tsx'
import { SettingsRow } from '../cards/settings-row.tsx'
import { voiceGenSettingsMessages as messages } from './messages.ts'
import { RunnerRow } from './runner-row.tsx'
import { MediaTabAlerts } from './tab-alerts.tsx'
import { useMediaSettings } from './use-media-settings.ts'
import { VoiceGenModelCard } from './voice-gen-model-card.tsx'

export default function VoiceGenSettings() {
  const { formatMessage } = useIntl()
  const { modelSet, loadError, saveError, runner } = useMediaSettings(readVoiceGenModels, 'VOICEGEN_RUNNER', {
    runner: formatMessage(messages.runner),
  })
  const isRunnerSet = modelSet?.runnerSet && !runner.isIgnored
  return (
    <div data-testid="voicegen-settings" className="flex flex-col gap-4">
      <MediaTabAlerts messages={messages} configError={modelSet?.configError} saveError={saveError} />
      <SettingsCard>
        <RunnerRow name="voicegen" runner={runner} messages={messages} tour="voicegen-runner-row">
          {modelSet && loadError === undefined && (
            <Chip tone={isRunnerSet ? 'ok' : 'err'}>
              <span data-testid="voicegen-runner-state">
                {formatMessage(isRunnerSet ? messages.runnerSet : messages.runnerMissing)}
              </span>
            </Chip>
          )}
        </RunnerRow>
        <SettingsItem title={formatMessage(messages.models)} hint={formatMessage(messages.modelsHint)}>
          {loadError !== undefined ? (
            <AlertBox>{formatMessage(messages.loadFailed, { error: loadError })}</AlertBox>
          ) : !modelSet ? (
            <LoadingLine>{formatMessage(messages.loading)}</LoadingLine>
          ) : (
            <>
              {modelSet.defaultModel && (
                <p data-testid="voicegen-default-model" className={cn('wrap-anywhere', typeScale.bodyMuted)}>
                  {formatMessage(messages.defaultLocked, { model: modelSet.defaultModel })}
                </p>
              )}
              <ul data-testid="voicegen-models" className="flex flex-col gap-2 empty:hidden">
                {modelSet.models.map((model) => (
                  <VoiceGenModelCard key={model.id} model={model} isDefault={model.id === modelSet.defaultModel} />
                ))}
              </ul>
            </>
          )}
        </SettingsItem>
        <SettingsRow title={formatMessage(messages.cast)} description={formatMessage(messages.castHint)} />
      </SettingsCard>
      <p data-testid="voicegen-no-test" className={cn('px-4', typeScale.meta)}>
        {formatMessage(messages.noTest)}
      </p>
    </div>
  )
}
