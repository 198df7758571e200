/** A picture of the built application. */
export interface BenchmarkShot {
  name: string
  caption: string
  /** A PNG file in base64. */
  b64: string
}

/** A recording whose file agrees with its manifest. */
export interface PlayableRecording {
  caption: string
  mimeType: 'video/webm'
  sha256: string
  bytes: number
  /** On this computer alone. */
  url: string
}

export interface BenchmarkMedia {
  videos: PlayableRecording[]
  error?: string
}
