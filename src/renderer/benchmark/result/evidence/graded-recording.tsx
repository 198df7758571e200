import { useEffect, useState } from 'react'
import type { BenchmarkMedia } from '../../../../shared/benchmark/media.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { Missing } from '../explanation/explained.tsx'
import { RecordingPlayer } from './recording-player.tsx'

const failed = (error: string): BenchmarkMedia => ({ videos: [], error })

/** What the scorer's browser saw while it graded. Another folder needs another instance, by its key. */
export function GradedRecording({ runFolder, absence }: { runFolder?: string; absence?: string }) {
  const [media, setMedia] = useState<BenchmarkMedia | null>(
    runFolder ? null : failed('This result has no recorded run directory.'),
  )

  useEffect(() => {
    if (!runFolder) return
    let isWanted = true
    window.desktopBridge
      .benchmarkMedia(runFolder)
      .catch((error) => failed(errorText(error)))
      .then((answer) => isWanted && setMedia(answer))
    return () => {
      isWanted = false
    }
  }, [runFolder])

  if (!media) return <Missing>Loading the graded browser recording…</Missing>
  const { videos, error } = media
  if (videos.length === 0 && absence)
    return (
      <div data-testid="recording-absent">
        <Missing>{`No recording: ${absence}.`}</Missing>
      </div>
    )
  if (videos.length === 0 || error)
    return <Missing>{`Graded browser video unavailable: ${error || 'the run recorded no video.'}`}</Missing>
  return (
    <div className="flex flex-col gap-6">
      {videos.map((video) => (
        <RecordingPlayer key={video.sha256} video={video} />
      ))}
    </div>
  )
}
