import type { WebContents } from 'electron'
import type { GlanceServing, GlanceSessionsReport } from '../../shared/glance/glance-sessions.ts'
import { oncePageGone } from '../reach.ts'

/** The last report of each page, by the page's id. The pages that reported first come first. */
const reports = new Map<number, GlanceSessionsReport>()

/**
 * What the last closed page reported about where the model is served. Kept so that the glance can still name the node
 * when no page is open.
 */
let lastClosedServing: GlanceServing | null = null

export const sessionReports = {
  byPage: (): ReadonlyMap<number, GlanceSessionsReport> => reports,
  all: () => [...reports.values()],
  swap: () => [...reports.values()].find((report) => report.swap)?.swap ?? null,
  servings: () => [...reports.values(), { serving: lastClosedServing }].flatMap(({ serving }) => serving ?? []),

  store(page: WebContents, report: GlanceSessionsReport, onGone: () => void): void {
    const { id } = page
    if (!reports.has(id))
      oncePageGone(page, () => {
        const serving = reports.get(id)?.serving
        if (serving && 'way' in serving) lastClosedServing = serving
        reports.delete(id)
        onGone()
      })
    reports.set(id, report)
  },
}
