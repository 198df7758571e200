import { handle } from '../channels.ts'
import { answerBenchmarkCatalog } from './catalog/board-catalog.ts'
import { registerKitChannels } from './harness/kit-channels.ts'
import { registerMediaChannels } from './media/media-channels.ts'
import { registerPublicationChannels } from './publication/publication-channels.ts'
import { runState } from './run-state.ts'
import { cancelBenchmark } from './runner/cancel-benchmark.ts'
import { endAbandonedRuns } from './runner/end-processes.ts'
import { runBenchmark } from './runner/run-channel.ts'
import { retryBenchmarkScoring } from './scoring/retry-scoring.ts'
import { removeAbandonedFolders } from './series/private-folders.ts'
import { readForgeSeries } from './series/read-forge-series.ts'
import { benchmarkStatus } from './status/benchmark-status.ts'
import { deleteBenchmarkSession } from './status/delete-session.ts'
import { listBenchmarkSessions } from './status/list-sessions.ts'
import { readLastBenchmark, readRoutedResult } from './status/read-results.ts'
import { registerToolsChannels } from './tools/tools-channels.ts'

const toItsEnd = <T>(work: Promise<T>): Promise<T> => work.finally(() => runState.onOver())

/** Registers the benchmark's channels. If a request fails, the page receives the error's message. */
export function registerBenchmarkChannels(): void {
  registerToolsChannels()
  registerKitChannels()
  registerPublicationChannels()
  registerMediaChannels()
  handle('benchmark-catalog', answerBenchmarkCatalog)
  handle('benchmark-run', (_event, nodes, sampling, choice) => toItsEnd(runBenchmark(nodes, sampling, choice)))
  handle('benchmark-cancel', () => cancelBenchmark('cancel requested'))
  handle('benchmark-retry-scoring', (_event, runId, mode) => toItsEnd(retryBenchmarkScoring(runId, mode)))
  handle('benchmark-status', benchmarkStatus)
  handle('benchmark-sessions', listBenchmarkSessions)
  handle('benchmark-delete-session', (_event, runId) => deleteBenchmarkSession(runId))
  handle('benchmark-read', readLastBenchmark)
  handle('benchmark-run-result', (_event, runKey) => readRoutedResult(runKey))
  handle('benchmark-series', (_event, seriesId) => readForgeSeries(seriesId))
  setImmediate(async () => {
    // End abandoned runs before deleting their folders, because a run that is still active would write its keys there
    // again.
    await endAbandonedRuns()
    await removeAbandonedFolders()
  })
}
