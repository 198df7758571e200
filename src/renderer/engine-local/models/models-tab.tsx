import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import { Panel } from '../../foundation/kit/panel.tsx'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { tabularNums, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { countKnownModels } from '../../serving/macs/known-models.ts'
import { SELF_MAC_KEY } from '../../serving/macs/mac.ts'
import { isReachable } from '../../serving/macs/mac-permissions.ts'
import { useMacs } from '../../serving/macs/use-macs.ts'
import type { SaveMacSettings } from '../engine/use-engine-settings.ts'
import { ModelFolders } from './folders/model-folders.tsx'
import { HubView } from './hub/hub-view.tsx'
import type { Vocabulary } from './hub/hugging-face-browser.tsx'
import { useModelBrowser } from './hub/use-model-browser.ts'
import { ModelMatrix } from './matrix/model-matrix.tsx'
import { modelsViewMessages as messages } from './messages.ts'

export function ModelsTab({
  settings,
  settingsError,
  saveSettings,
  onOpenSampling,
  ...vocabulary
}: Vocabulary & {
  /** Of this Mac. */
  settings: MlxEngineSettings | null
  settingsError: string | null
  saveSettings: SaveMacSettings
  onOpenSampling: (macKey: string, modelId: string) => void
}) {
  const { formatMessage } = useIntl()
  const [view, setView] = useState<'macs' | 'hf'>('macs')
  const [targetKey, setTargetKey] = useState(SELF_MAC_KEY)
  const browser = useModelBrowser()
  const managed = useMacs((known) => known.macs).filter(isReachable)
  const self = useMacs((known) => known.self)
  const count = useMacs(countKnownModels)
  const onYourMacs = (
    <>
      {formatMessage(messages.onYourMacs)}{' '}
      {count !== null && <span className={cn('text-qv-meta font-normal', tabularNums)}>{count}</span>}
    </>
  )
  return (
    <>
      <Segmented
        data-tour="mlx-models-view"
        aria-label={formatMessage(messages.view)}
        className="self-start"
        options={[
          { value: 'macs', label: onYourMacs },
          { value: 'hf', label: 'Hugging Face' },
        ]}
        value={view}
        onChange={setView}
      />
      {view === 'hf' ? (
        <HubView
          {...vocabulary}
          browser={browser}
          managed={managed}
          target={managed.find(({ key }) => key === targetKey) ?? self}
          onTarget={setTargetKey}
        />
      ) : (
        <>
          <ModelMatrix onOpenSampling={onOpenSampling} />
          <div data-tour="mlx-models-folders">
            <Panel title={formatMessage(messages.folders)}>
              <div className="flex flex-col gap-4">
                {managed.map((mac) => (
                  <ModelFolders
                    key={mac.key}
                    mac={mac}
                    own={{ settings, error: settingsError }}
                    saveSettings={saveSettings}
                  />
                ))}
                <p className={typeScale.meta}>{formatMessage(messages.foldersNote)}</p>
              </div>
            </Panel>
          </div>
        </>
      )}
    </>
  )
}
