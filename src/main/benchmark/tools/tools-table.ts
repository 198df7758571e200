export type ToolName = 'python' | 'ffmpeg' | 'ffprobe' | 'node'

/** One archive to download. */
export interface ToolSource {
  tool: ToolName
  url: string
  /** Below the tools' folder. */
  executable: string
  /** How many folders of the archive stay out. */
  stripComponents: number
  downloadBytes: number
  /** "sha256:" with hexadecimal digits, or "sha512:" in base64. */
  integrity: string
}

/** In the order in which they are downloaded. */
export type ToolsTable = readonly ToolSource[]
