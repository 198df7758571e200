import {
  highestPriorityLinkLine,
  type LinkTrayLine,
  longestMacsReport,
  type MacsTrayReport,
} from '../../shared/engine-status/link-tray-reports.ts'
import { redactRelayTokens } from '../../shared/engine-status/redact-relay-tokens.ts'
import type { RemoteRouteReport } from '../../shared/engine-status/remote-route.ts'
import type { ServingRestoreReport } from '../../shared/engine-status/serving-restore.ts'
import type { AgedSplitReport, SplitReport } from '../../shared/engine-status/split-report.ts'

let split: { report: SplitReport; arrivedMs: number } | null = null
let route: RemoteRouteReport | null = null
let restore: ServingRestoreReport | null = null

/** The last report of each page, by the page's id. The pages that reported first come first. */
export const linkLines = new Map<number, LinkTrayLine | null>()
export const macsReports = new Map<number, MacsTrayReport | null>()

const withoutTokens = <Report extends { lastError: string | null }>(report: Report): Report => ({
  ...report,
  lastError: redactRelayTokens(report.lastError),
})

/**
 * What the pages last reported about split models, models on other Macs, and Link. The main process doesn't ask the
 * backend about these itself.
 */
export const pageReports = {
  split: (): AgedSplitReport | null => split && { report: split.report, ageMs: Date.now() - split.arrivedMs },
  route: () => route,
  restore: () => restore,
  linkLine: () => highestPriorityLinkLine([...linkLines.values()]),
  macs: () => longestMacsReport([...macsReports.values()]),

  setSplit(report: SplitReport): void {
    split = { report: withoutTokens(report), arrivedMs: Date.now() }
  },
  setRoute(report: RemoteRouteReport | null): void {
    route = report && withoutTokens(report)
  },
  setRestore(report: ServingRestoreReport | null): void {
    restore = report && { ...report, reason: redactRelayTokens(report.reason) }
  },
}
