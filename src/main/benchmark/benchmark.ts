import { handle } from '../channels'
import { answerBenchmarkCatalog } from './catalog/board-catalog'
import { registerKitChannels } from './harness/kit-channels'
import { registerMediaChannels } from './media/media-channels'
import { registerPublicationChannels } from './publication/publication-channels'
import { cancelBenchmark } from './runner/cancel-benchmark'
import { endAbandonedRuns } from './runner/end-processes'
import { runBenchmark } from './runner/run-channel'
import { retryBenchmarkScoring } from './scoring/retry-scoring'
import { removeAbandonedFolders } from './series/private-folders'
import { readForgeSeries } from './series/read-forge-series'
import { benchmarkStatus } from './status/benchmark-status'
import { deleteBenchmarkSession } from './status/delete-session'
import { listBenchmarkSessions } from './status/list-sessions'
import { readLastBenchmark, readRoutedResult } from './status/read-results'
import { registerToolsChannels } from './tools/tools-channels'

/** What pages ask of the benchmark. A refusal reaches them as its sentence. */
export function registerBenchmarkChannels(): void {
  registerToolsChannels()
  registerKitChannels()
  registerPublicationChannels()
  registerMediaChannels()
  handle('benchmark-catalog', answerBenchmarkCatalog)
  handle('benchmark-run', (_event, nodes, sampling, choice) => runBenchmark(nodes, sampling, choice))
  handle('benchmark-cancel', () => cancelBenchmark('cancel requested'))
  handle('benchmark-retry-scoring', (_event, runId, mode) => retryBenchmarkScoring(runId, mode))
  handle('benchmark-status', benchmarkStatus)
  handle('benchmark-sessions', listBenchmarkSessions)
  handle('benchmark-delete-session', (_event, runId) => deleteBenchmarkSession(runId))
  handle('benchmark-read', readLastBenchmark)
  handle('benchmark-run-result', (_event, runKey) => readRoutedResult(runKey))
  handle('benchmark-series', (_event, seriesId) => readForgeSeries(seriesId))
  setImmediate(async () => {
    // A run that still goes on would write its keys there again.
    await endAbandonedRuns()
    await removeAbandonedFolders()
  })
}
