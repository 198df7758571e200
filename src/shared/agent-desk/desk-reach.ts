import type { VevevManifest } from './desk-records.ts'

/**
 * Fingerprints of what a desk runs: by the names in its manifest, and of each file behind them by a path that begins with
 * a dot. What is edited every day, such as the charter, has none.
 */
export type DeskMarks = Readonly<Record<string, string>>

/** What a desk would run and be told, for the person to look at before it does. */
export interface UnseenDesk {
  manifest: VevevManifest
  charter: string
  /** Those of its environment file, with their values unless they are secret. */
  variables: string[]
  /** One that is no text has none. */
  programs: { path: string; text?: string }[]
  /** What is not as the person last saw it. Nothing where they never did. */
  changes?: string[]
  marks: DeskMarks
}
