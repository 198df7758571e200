import { useIntl } from 'react-intl'
import { readImageGenModels } from '../../engine-client/media/image-gen-client.ts'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import { LoadingLine } from '../../foundation/kit/spinner.tsx'
import { SettingsCard } from '../cards/settings-card.tsx'
import { DefaultModelRow } from './default-model-row.tsx'
import { imageGenSettingsMessages as messages } from './messages.ts'
import { RunnerRow } from './runner-row.tsx'
import { MediaTabAlerts } from './tab-alerts.tsx'
import { TestRenderRow } from './test-render-row.tsx'
import { useMediaSettings } from './use-media-settings.ts'

export default function ImageGenSettings() {
  const { formatMessage } = useIntl()
  const { modelSet, loadError, saveError, runner, chooseModel } = useMediaSettings(
    readImageGenModels,
    'IMAGEGEN_RUNNER',
    { runner: formatMessage(messages.runner), model: formatMessage(messages.defaultModel) },
    'IMAGEGEN_DEFAULT_MODEL',
  )
  return (
    <div data-testid="imagegen-settings" className="flex flex-col gap-4">
      {loadError !== undefined ? (
        <AlertBox>{formatMessage(messages.loadFailed, { error: loadError })}</AlertBox>
      ) : !modelSet ? (
        <LoadingLine>{formatMessage(messages.loading)}</LoadingLine>
      ) : (
        <>
          <MediaTabAlerts messages={messages} configError={modelSet.configError} saveError={saveError} />
          <SettingsCard>
            <DefaultModelRow modelSet={modelSet} onChoose={chooseModel} />
            <RunnerRow name="imagegen" runner={runner} messages={messages} />
            <TestRenderRow model={modelSet.defaultModel} />
          </SettingsCard>
        </>
      )}
    </div>
  )
}
