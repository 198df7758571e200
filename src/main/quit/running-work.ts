import { BrowserWindow } from 'electron'
import type { LiveRun, RunningWork, WayOut } from '../../shared/channels.ts'
import { backends, windowBackendSurvivesClose } from '../backend/backends.ts'
import { activeBenchmarkRunIds, isBenchmarkActive, runState } from '../benchmark/run-state.ts'
import { benchmarkTray } from '../benchmark/tray/benchmark-tray.ts'
import { sessionsReports } from '../glance/sessions-reports.ts'
import { isWindowAlive } from '../reach.ts'
import { liveSwarmRunsOfWindow } from '../swarm/swarm-runs.ts'
import { staysWithoutWindow } from './stays-open.ts'
import { isTurnOfPages, turnsOfPage } from './turns-in-flight.ts'

/** Where somebody is about to leave: a page, its window, or all of Vesk. */
export type Leaving = { way: Exclude<WayOut, 'quit'>; window: BrowserWindow } | { way: 'quit' }

/**
 * The one register of what runs: what of it ends on a way out, and does not go on in another window or without Vesk.
 * Every way out asks it. A new kind of work adds a line here, and its words to the question (`app/close-run/`).
 */
export const workEnding = (leaving: Leaving): RunningWork => ({
  turns: pagesLeft(leaving).flatMap(({ webContents }) => turnsOfPage(webContents)),
  runs: distinct('runDir', pagesLeft(leaving).flatMap(runsEnding(leaving))),
  engineSessions: distinct('sessionId', pagesLeft(leaving).filter(losesEngine(leaving)).flatMap(engineSessionsOf)),
  benchmarks: endsVesk(leaving) ? benchmarksRunning() : [],
})

export const isAnyOf = (work: RunningWork): boolean => Object.values(work).some((items) => items.length > 0)

function pagesLeft(leaving: Leaving): BrowserWindow[] {
  const windows = leaving.way === 'quit' ? BrowserWindow.getAllWindows() : [leaving.window]
  return windows.filter(
    (window) =>
      isWindowAlive(window) &&
      !window.webContents.isCrashed() &&
      (leaving.way === 'quit' || !windowBackendSurvivesClose(window)),
  )
}

/** Whether the engine of a window ends too. */
const losesEngine =
  ({ way }: Leaving) =>
  (window: BrowserWindow): boolean => {
    const lease = backends.get(window.id)
    if (lease?.kind !== 'local' || way === 'reload') return false
    const isHeldByOthers = lease.windowIds.size > 1 || lease.pendingWindows > 0 || lease.applicationHolders.size > 0
    return way === 'quit' || !isHeldByOthers
  }

/** A run ends with the turn that carries it, or with its engine. */
const runsEnding = (leaving: Leaving) => (window: BrowserWindow) => {
  const isCarried = ({ workingDir }: LiveRun) =>
    turnsOfPage(window.webContents).some((turn) => turn.workingDir === workingDir)
  // That of a benchmark ends with the benchmark alone.
  const ofBenchmark = activeBenchmarkRunIds()
  return liveSwarmRunsOfWindow(window).filter(
    (run) => !ofBenchmark.includes(run.runId) && (isCarried(run) || losesEngine(leaving)(window)),
  )
}

/** What no page has sent, such as a schedule's run. */
const engineSessionsOf = ({ webContents }: BrowserWindow) =>
  (sessionsReports.byPage().get(webContents.id)?.runningRows ?? [])
    .filter(({ sessionId }) => !isTurnOfPages(sessionId))
    .map(({ sessionId, sessionName }) => ({ sessionId, sessionName }))

const endsVesk = (leaving: Leaving): boolean =>
  leaving.way === 'quit' ||
  (leaving.way === 'close' &&
    BrowserWindow.getAllWindows().every((window) => window === leaving.window) &&
    !staysWithoutWindow())

const benchmarksRunning = () =>
  isBenchmarkActive()
    ? [{ isSeries: runState.activeForgeSeries !== null, progress: benchmarkTray().lines.join(' · ') }]
    : []

/** Windows tell of the same things. */
const distinct = <T, K extends keyof T>(key: K, items: T[]): T[] => [
  ...new Map(items.map((item) => [item[key], item])).values(),
]
