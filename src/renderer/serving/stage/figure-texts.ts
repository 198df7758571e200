import type { IntlShape } from 'react-intl'
import type { GlanceFigures, HeroFigure, SecondFigure } from '../../../shared/engine-status/glance-figures.ts'
import { formatCompactTokens, formatTokenRate } from '../../../shared/figures/counts.ts'
import { formatElapsed } from '../../../shared/time/durations.ts'
import { leavingMessages, figureMessages as messages, stageMessages } from './messages.ts'

export type EngineFigure = HeroFigure | SecondFigure

interface FigureText {
  value: string
  caption: string
}

const leavingRequestsFigure = (intl: IntlShape, rows: number, sinceStopS: number | null | undefined): FigureText => ({
  value: intl.formatNumber(rows),
  caption: intl.formatMessage(leavingMessages.figure, {
    rows,
    since: typeof sinceStopS === 'number' ? formatElapsed(sinceStopS) : 'none',
  }),
})

export function engineFigureText(intl: IntlShape, figure: EngineFigure): FigureText {
  const { formatMessage } = intl
  const rate = (tps: number) => formatTokenRate(tps, intl.locale)
  switch (figure.kind) {
    case 'writing':
      return { value: rate(figure.tps), caption: formatMessage(messages.writeRate) }
    case 'writingMedian':
      return { value: rate(figure.median), caption: formatMessage(messages.writeMedian, { count: figure.runs }) }
    case 'prompt':
      return {
        value: typeof figure.tokens === 'number' ? formatCompactTokens(intl, figure.tokens) : '—',
        caption: formatMessage(messages.promptSize, { elapsed: formatElapsed(figure.elapsedS) }),
      }
    case 'queued':
      return {
        value: intl.formatNumber(figure.count),
        caption: formatMessage(messages.queuedCount, { count: figure.count }),
      }
    case 'leaving':
      return leavingRequestsFigure(intl, figure.rows, figure.sinceStopS)
    case 'reading':
      return { value: rate(figure.tps), caption: formatMessage(messages.readRate) }
    case 'readingMedian':
      return { value: rate(figure.median), caption: formatMessage(messages.readMedian, { count: figure.runs }) }
  }
}

/** Returns the one figure to show in a pill, which is too small for more. */
export function pillFigureText(
  intl: IntlShape,
  { hero, second, busy }: GlanceFigures & { busy: boolean },
): string | null {
  if (!busy) return null
  const rate = (tps: number) => intl.formatMessage(messages.pillRate, { rate: formatTokenRate(tps, intl.locale) })
  if (hero?.kind === 'writing') return rate(hero.tps)
  if (hero?.kind === 'queued') return intl.formatMessage(messages.pillQueued, { count: hero.count })
  if (hero?.kind !== 'prompt') return null
  if (second?.kind === 'reading') return rate(second.tps)
  const elapsed = formatElapsed(hero.elapsedS)
  return typeof hero.tokens === 'number'
    ? intl.formatMessage(messages.pillPrompt, { tokens: formatCompactTokens(intl, hero.tokens), elapsed })
    : elapsed
}

export function stoppedReasonText({ formatMessage }: IntlShape, reason: string): string {
  if (reason === 'cancelled_by_client') return formatMessage(leavingMessages.reasonCancelled)
  if (reason === 'tool_call_repeated') return formatMessage(leavingMessages.reasonToolRepeat)
  if (reason === 'text_cycle') return formatMessage(leavingMessages.reasonTextCycle)
  return formatMessage(leavingMessages.reasonOther, { reason })
}

export const leavingStageLabel = ({ formatMessage }: IntlShape) => formatMessage(stageMessages.leaving)

export const stoppedAgoText = ({ formatMessage }: IntlShape, seconds: number) =>
  formatMessage(leavingMessages.stoppedAgo, { since: formatElapsed(seconds) })
