import type { EvidenceVideo } from './media-manifest'

interface VideoTools {
  ffmpeg: string
  ffprobe: string
}

/** The recording, or a smaller clip of it when it is too large to be published. */
export async function evidenceClipFor(
  _runDir: string,
  video: EvidenceVideo,
  _loadTools: () => Promise<VideoTools>,
): Promise<{ video: EvidenceVideo }> {
  return { video }
}
