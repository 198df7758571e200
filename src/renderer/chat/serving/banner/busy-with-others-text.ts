import type { IntlShape } from 'react-intl'
import { formatCompactCount } from '../../../../shared/figures/counts.ts'
import type { BusyWithOthers } from '../../../serving/readiness/chat-readiness.ts'
import { readinessMessages as messages } from './messages.ts'

/** Says what the engine is doing for other chats while a message in this chat would have to wait. */
export function busyWithOthersText(
  { formatMessage, formatList }: IntlShape,
  { requests, readingTokens, readingCache }: BusyWithOthers,
  macs: readonly string[],
): string {
  const where = macs.length > 0 ? formatList(macs) : formatMessage(messages.theEngine)
  if (readingTokens === null) return formatMessage(messages.busy, { where, count: requests })
  const reads = { where, tokens: formatCompactCount(readingTokens) }
  if (!readingCache) return formatMessage(messages.busyReading, reads)
  if (readingCache.cached <= 0) return formatMessage(messages.busyReadingCold, reads)
  return formatMessage(messages.busyReadingCached, {
    ...reads,
    cached: formatCompactCount(readingCache.cached),
    fresh: formatCompactCount(readingCache.fresh),
  })
}
