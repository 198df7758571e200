import type { ProviderErrorSummary } from '../../../shared/benchmark/provider-errors'
import type { SinkReader } from '../run-state'

/** Where the engine may append: in a folder beside the slot first, then in the slot's own. */
export const sinkPaths = (slotDir: string, name: string): string[] => [
  slotDir.replace(/([^/\\]+)$/, `.$1-runtime/${name}`),
  `${slotDir}/.swarm/${name}`,
]

/** Counts the calls of one model. */
export class TelemetryCallCounter implements SinkReader<number> {
  constructor(
    readonly candidates: readonly string[],
    readonly model: string,
  ) {}
  read = async (): Promise<number | null> => null
}

export class ProviderErrorSink implements SinkReader<ProviderErrorSummary> {
  constructor(readonly candidates: readonly string[]) {}
  read = async (): Promise<ProviderErrorSummary | null> => null
}
