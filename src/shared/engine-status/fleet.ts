import type { JsonReadFailure } from './engine-stats.ts'

/** The models that an LM Studio server offers, as it lists them. */
export type FleetProbeResult = ({ ok: true; data: unknown[] } | JsonReadFailure<'bad-endpoint'>) & { url: string }

/** The status of each model that this Mac's LM Studio has loaded; empty when nothing is known. */
export type FleetStatus = Record<string, string>
