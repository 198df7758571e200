import type { BrowserWindow } from 'electron'
import type { EngineGlancePush, EngineSnapshot, GlanceSessionsReport } from '../../shared/channels'
import { isRecord } from '../../shared/is-record'
import type { GlancePrefs } from '../../shared/settings'
import { handle, receive } from '../channels'
import { updateSettings } from '../settings/settings-store'

/** The local inference engine is not followed yet: nothing runs, and the tray and the glance have nothing to show. */
const nothingRuns: EngineSnapshot = { engine: null, mode: 'off', phase: 'idle' }

export const enginePoller = {
  current: (): EngineSnapshot => nothingRuns,
  wake() {},
  stop() {},
}

export const glance = {
  pageId: (): number | null => null,
  suspendForQuit() {},
  resumeAfterRefusedQuit() {},
  displaysChanged() {},
  refresh() {},
}

export const updateTray = (_snapshot: EngineSnapshot): void => {}
export const startRankStatusPoll = (): void => {}
export const watchAppWindows = (): void => {}

/** Asks a visible page to paint again; some systems leave it blank after sleep or a change of displays. */
export function repaintWindow(window: BrowserWindow): boolean {
  if (window.isDestroyed() || !window.isVisible() || window.isMinimized()) return false
  window.webContents.invalidate()
  return true
}

const defaultPrefs: GlancePrefs = { inApp: true, desktop: 'away', desktopOptIn: false }

const isSessionsReport = (report: unknown): report is GlanceSessionsReport =>
  isRecord(report) &&
  Array.isArray(report.runningRows) &&
  report.runningRows.every((row) => isRecord(row) && typeof row.sessionId === 'string')

const runningRows = new Map<number, GlanceSessionsReport['runningRows']>()

/** The sessions that each page sees running, by page. */
export const runningRowsByPage = (): ReadonlyMap<number, GlanceSessionsReport['runningRows']> => runningRows

export function registerEngineMonitorChannels(onSessionsReport: (pageId: number) => void): void {
  handle('mlx-engine-activity', () => enginePoller.current())
  let restoreClaimed = false
  handle('mlx-restore-claim', () => {
    const first = !restoreClaimed
    restoreClaimed = true
    return first
  })
  handle(
    'engine-glance-read',
    (): EngineGlancePush => ({
      engine: { present: false, stage: 'off' },
      sessions: { needsYou: [] },
      prefs: defaultPrefs,
      desktopDismissed: false,
    }),
  )
  handle('engine-glance-prefs-set', async (_event, prefs) => {
    if (!isRecord(prefs)) throw new Error('engine-glance-prefs-set: not the glance prefs')
    await updateSettings((settings) => {
      settings.engineGlance = prefs
    })
  })
  receive('engine-glance-sessions', ({ sender }, report) => {
    if (!isSessionsReport(report)) return
    if (!runningRows.has(sender.id))
      sender.once('destroyed', () => {
        runningRows.delete(sender.id)
        onSessionsReport(sender.id)
      })
    runningRows.set(sender.id, report.runningRows)
    onSessionsReport(sender.id)
  })
}
