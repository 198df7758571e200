import { handleRequest } from '../channels.ts'
import { readBenchmarkCatalog } from './catalog/board-catalog.ts'
import { registerKitChannels } from './harness/kit-channels.ts'
import { registerMediaChannels } from './media/media-channels.ts'
import { registerPublicationChannels } from './publication/publication-channels.ts'
import { runState } from './run-state.ts'
import { cancelBenchmark } from './runner/cancel-benchmark.ts'
import { killAbandonedRuns } from './runner/kill-processes.ts'
import { startBenchmark } from './runner/run-channel.ts'
import { retryBenchmarkScoring } from './scoring/retry-scoring.ts'
import { removeAbandonedFolders } from './series/private-folders.ts'
import { readForgeSeries } from './series/read-forge-series.ts'
import { benchmarkStatus } from './status/benchmark-status.ts'
import { deleteBenchmarkSession } from './status/delete-session.ts'
import { listBenchmarkSessions } from './status/list-sessions.ts'
import { readLastBenchmark, readSessionResult } from './status/read-results.ts'
import { registerToolsChannels } from './tools/tools-channels.ts'

const notifyWhenWorkEnds = <T>(work: Promise<T>): Promise<T> => work.finally(() => runState.onOver())

/** Registers the benchmark's channels. If a request fails, the page receives the error's message. */
export function registerBenchmarkChannels(): void {
  registerToolsChannels()
  registerKitChannels()
  registerPublicationChannels()
  registerMediaChannels()
  handleRequest('benchmark-catalog', readBenchmarkCatalog)
  handleRequest('benchmark-run', (_event, nodes, sampling, choice) =>
    notifyWhenWorkEnds(startBenchmark(nodes, sampling, choice)),
  )
  handleRequest('benchmark-cancel', () => cancelBenchmark('cancel requested'))
  handleRequest('benchmark-retry-scoring', (_event, runId, mode) =>
    notifyWhenWorkEnds(retryBenchmarkScoring(runId, mode)),
  )
  handleRequest('benchmark-status', benchmarkStatus)
  handleRequest('benchmark-sessions', listBenchmarkSessions)
  handleRequest('benchmark-delete-session', (_event, runId) => deleteBenchmarkSession(runId))
  handleRequest('benchmark-read', readLastBenchmark)
  handleRequest('benchmark-run-result', (_event, runKey) => readSessionResult(runKey))
  handleRequest('benchmark-series', (_event, seriesId) => readForgeSeries(seriesId))
  setImmediate(async () => {
    // End abandoned runs before deleting their folders, because a run that is still active would write its keys there
    // again.
    await killAbandonedRuns()
    await removeAbandonedFolders()
  })
}
