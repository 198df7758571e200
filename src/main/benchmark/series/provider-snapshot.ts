import type { CloudChoice } from '../../../shared/benchmark/live-run'
import type { ModelFields } from '../../../shared/benchmark/model-fields'

/** One provider's settings and secrets, kept as they were when a series began. */
export interface MaterialisedProvider {
  /** A private folder, which goes with the series. */
  root: string
  snapshotHash: string
  /** What every child of the series sees. */
  env: NodeJS.ProcessEnv
}

export interface ProviderSnapshot {
  config: Record<string, unknown>
  secrets: Record<string, unknown>
}

/** What the engine would use for this choice. */
export async function snapshotProviderConfig(
  _choice: CloudChoice,
  _modelFields: ModelFields,
  _env: NodeJS.ProcessEnv,
): Promise<ProviderSnapshot> {
  throw new Error('This part of Vesk is not available yet.')
}
