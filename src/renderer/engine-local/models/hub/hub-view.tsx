import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import type { Mac } from '../../../serving/macs/mac.ts'
import { useMacs } from '../../../serving/macs/use-macs.ts'
import { useRemovals } from '../matrix/use-removals.tsx'
import { ActiveDownloadsPanel } from './active-downloads-panel.tsx'
import { HuggingFaceBrowser, type Vocabulary } from './hugging-face-browser.tsx'
import { hubMessages as messages } from './messages.ts'
import { ModelCardModal } from './model-card-modal.tsx'
import type { TargetDownloads } from './repo-download.tsx'
import type { ModelBrowser } from './use-model-browser.ts'

/** Finding models on the hub, and downloading them to one of the Macs. */
export function HubView({
  browser,
  managed,
  target,
  onTarget,
  ...vocabulary
}: Vocabulary & { browser: ModelBrowser; managed: readonly Mac[]; target: Mac; onTarget: (key: string) => void }) {
  const { formatMessage } = useIntl()
  const known = useMacs()
  const { ask, dialog } = useRemovals()
  const [openRepoId, setOpenRepoId] = useState<string | null>(null)
  const { key } = target
  const downloads: TargetDownloads = {
    progress: known.downloads.get(key),
    errors: known.downloadErrors.get(key),
    start: (repoId) => known.download(key, repoId),
    pause: (repoId) => known.pauseDownload(key, repoId),
    resume: (repoId) => known.resumeDownload(key, repoId),
    cancel: (modelId) =>
      target.isSelf ? known.cancelDownload(key, modelId) : ask({ kind: 'cancelDownload', mac: target, modelId }),
  }
  return (
    <>
      {managed.length > 1 && (
        <div data-testid="mlx-download-to" className="flex flex-wrap items-center gap-2">
          <span className={typeScale.meta}>{formatMessage(messages.downloadTo)}</span>
          <Segmented
            size="sm"
            aria-label={formatMessage(messages.downloadTo)}
            className="max-w-full flex-wrap"
            options={managed.map((mac) => ({ value: mac.key, label: mac.name }))}
            value={key}
            onChange={onTarget}
          />
        </div>
      )}
      <ActiveDownloadsPanel downloads={downloads} hits={browser.hits} />
      <HuggingFaceBrowser {...vocabulary} browser={browser} downloads={downloads} onOpenCard={setOpenRepoId} />
      {openRepoId && (
        <ModelCardModal
          key={openRepoId}
          repoId={openRepoId}
          downloads={downloads}
          onClose={() => setOpenRepoId(null)}
        />
      )}
      {dialog}
    </>
  )
}
