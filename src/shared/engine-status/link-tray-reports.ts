import { isAmong, isListOf, isShaped, isText, orNull } from '../checks.ts'
import { ENGINE_PHASES, type EnginePhase } from './engine-phase.ts'

/** The strongest first. */
const TONES = ['ok', 'busy', 'failed', 'off'] as const

export type LinkTrayAction = 'connect' | 'open'

/** The state of Link, as a page words it for the tray. An action and its label come together. */
export interface LinkTrayLine {
  tone: (typeof TONES)[number]
  line: string
  action: LinkTrayAction | null
  actionLabel: string | null
}

/** What each linked Mac's engine is doing, this Mac first. */
export interface MacsTrayReport {
  openLabel: string
  lines: { name: string; text: string; phase: EnginePhase | null }[]
}

const isLine = isShaped<LinkTrayLine>({
  tone: isAmong(TONES),
  line: isText,
  action: orNull(isAmong(['connect', 'open'])),
  actionLabel: orNull(isText),
})

export const isLinkTrayLine = (value: unknown): value is LinkTrayLine | null =>
  value === null || (isLine(value) && (value.action === null) === (value.actionLabel === null))

const isMacs = isShaped<MacsTrayReport>({
  openLabel: isText,
  lines: isListOf(isShaped({ name: isText, text: isText, phase: orNull(isAmong(ENGINE_PHASES)) })),
})

export const isMacsTrayReport = (value: unknown): value is MacsTrayReport | null => value === null || isMacs(value)

/** Of the lines of all windows; among equals the earlier one. */
export const strongestLinkLine = (lines: readonly (LinkTrayLine | null)[]) =>
  lines.reduce(
    (best, line) => (line && (!best || TONES.indexOf(line.tone) < TONES.indexOf(best.tone)) ? line : best),
    null,
  )

export const fullestMacsReport = (reports: readonly (MacsTrayReport | null)[]) =>
  reports.reduce((best, report) => (report && report.lines.length > (best?.lines.length ?? 0) ? report : best), null)
