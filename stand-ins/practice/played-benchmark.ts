import { addSavedRuns } from '../benchmark/history/saved-runs.ts'
import { addUnscoredBuild } from '../benchmark/history/unscored-build.ts'
import type { Share } from './share.ts'

/** Tools, harness and board of the benchmark, which the main process of this world finds around it. */
export const playedBenchmark: Share = {
  name: 'benchmark',
  main: 'practice',
  furnish: (home, world) => {
    addUnscoredBuild(home, world)
    addSavedRuns(home, world)
  },
}
