import Download from 'lucide-react/icons/download'
import Pause from 'lucide-react/icons/pause'
import Play from 'lucide-react/icons/play'
import { formatBytes } from '../../../../shared/figures/sizes.ts'
import type { ModelDownloadProgress } from '../../../../shared/protocol/mlx-engine/models.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { ErrorLine } from '../../../foundation/kit/error-line.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { type Tone, tabularNums, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { isDownloadActive } from '../../../serving/macs/transfers/downloads.ts'
import { MeterBar } from '../../meter-bar.tsx'
import { downloadTone } from '../download-tone.ts'

/** The downloads of the Mac that was chosen to receive them, by repository. */
export interface TargetDownloads {
  progress: ReadonlyMap<string, ModelDownloadProgress> | undefined
  errors: ReadonlyMap<string, string> | undefined
  start: (repoId: string) => unknown
  pause: (repoId: string) => unknown
  resume: (repoId: string) => unknown
  cancel: (repoId: string) => unknown
}

interface RepoProps {
  repoId: string
  downloads: TargetDownloads
}

const STATE_TONES: Record<string, Tone> = { downloading: 'accent', done: 'ok', failed: 'err' }

function ModelDownloadRow({ repoId, downloads, progress }: RepoProps & { progress: ModelDownloadProgress }) {
  const { state, downloadedBytes, totalBytes, currentFile, restartedFiles } = progress
  const tone = downloadTone(progress)
  const isActive = isDownloadActive(progress)
  const isUnfinished = isActive || state === 'paused' || state === 'failed'
  const verb = isActive ? 'Pause' : 'Resume'
  return (
    <div data-testid={`mlx-download-${repoId}`} className="flex min-w-0 flex-col gap-1.5">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1.5">
        <MeterBar
          fraction={totalBytes > 0 ? downloadedBytes / totalBytes : 0}
          tone={tone}
          label={`Download progress for ${repoId}`}
          className="grow basis-24"
        />
        <span className={cn('mr-auto whitespace-nowrap text-qv-meta', tabularNums, toneText[tone])}>
          {formatBytes(downloadedBytes)}
          {totalBytes > 0 && ` / ${formatBytes(totalBytes)}`}
        </span>
        {isUnfinished && (
          <div className="flex gap-1">
            <Button
              size="sm"
              icon={isActive ? <Pause /> : <Play />}
              aria-label={`${verb} ${repoId}`}
              onClick={() => void (isActive ? downloads.pause : downloads.resume)(repoId)}
            >
              {verb}
            </Button>
            <Button
              size="sm"
              variant="ghost"
              aria-label={`Cancel ${repoId}`}
              title="Cancel and DELETE the partial download from disk"
              onClick={() => downloads.cancel(repoId)}
            >
              Cancel
            </Button>
          </div>
        )}
      </div>
      <div className="flex items-center gap-2">
        {state !== 'cancelled' && (
          <Chip tone={STATE_TONES[state] ?? 'stopped'} icon={state === 'downloading' && <Spinner />}>
            {state}
          </Chip>
        )}
        {currentFile && (
          <span title={currentFile} className={cn('w-0 flex-1 truncate font-mono', typeScale.meta)}>
            {currentFile}
          </span>
        )}
      </div>
      {!!restartedFiles?.length && (
        <p title={restartedFiles.join('\n')} className={cn(typeScale.meta, toneText.warn)}>
          restarted from zero: {restartedFiles.length} file(s)
        </p>
      )}
      {state === 'failed' && <ErrorLine>{progress.error || 'Download failed.'}</ErrorLine>}
    </div>
  )
}

/** What there is to say of a repository's download: an order that failed, and how far it has come. */
export function RepoDownload({ repoId, downloads }: RepoProps) {
  const error = downloads.errors?.get(repoId)
  const progress = downloads.progress?.get(repoId)
  return (
    <>
      {error && <ErrorLine>{error}</ErrorLine>}
      {progress && <ModelDownloadRow repoId={repoId} downloads={downloads} progress={progress} />}
    </>
  )
}

/** In a row of a narrow table it is only its icon. */
export const DownloadButton = ({ repoId, downloads, isInRow }: RepoProps & { isInRow?: boolean }) =>
  !downloads.progress?.has(repoId) && (
    <Button
      size={isInRow ? 'sm' : 'md'}
      variant="primary"
      icon={<Download />}
      aria-label={`Download ${repoId}`}
      title="Download"
      onClick={() => downloads.start(repoId)}
    >
      <span className={cn(isInRow && '@max-4xl:sr-only')}>Download</span>
    </Button>
  )
