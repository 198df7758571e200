/** A recording whose file agrees with its manifest. */
export interface EvidenceVideo {
  /** Its real path. */
  file: string
  caption: string
  mimeType: 'video/webm'
  sha256: string
  bytes: number
}

export type MediaManifestAnswer = { videos: EvidenceVideo[]; error?: undefined } | { videos: []; error: string }

/** Never fails: what is wrong is the error. */
export const readMediaManifest = async (_runDir: string): Promise<MediaManifestAnswer> => ({
  videos: [],
  error: 'This part of Vesk is not available yet.',
})
