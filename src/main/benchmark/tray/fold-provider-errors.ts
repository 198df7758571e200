import type { ProviderErrorSummary } from '../../../shared/benchmark/provider-errors.ts'
import { isText, numberOrNull, numberOrZero } from '../../../shared/checks.ts'
import { recordOrEmpty } from '../../../shared/is-record.ts'
import { tryParseJson } from '../../../shared/parse-json.ts'

export const noProviderErrors: ProviderErrorSummary = {
  count: 0,
  byKind: {},
  lastStatus: null,
  lastCode: null,
  lastProvider: null,
  lastMessage: null,
  lastAtMs: null,
  gaveUp: null,
}

const nonBlankText = (value: unknown) => (isText(value) && value.trim() ? value : null)

/** Adds newly logged events to a summary. Returns a new summary instead of changing the given one. */
export function foldProviderErrors(summary: ProviderErrorSummary, text: string): ProviderErrorSummary {
  return text
    .split('\n')
    .map((line) => recordOrEmpty(tryParseJson(line)))
    .reduce(foldEvent, summary)
}

function foldEvent(summary: ProviderErrorSummary, event: Record<string, unknown>): ProviderErrorSummary {
  if (event.event === 'provider_gave_up') {
    const gaveUp = {
      count: numberOrZero(event.count),
      elapsedS: numberOrZero(event.elapsed_s),
      message: nonBlankText(event.message),
    }
    return { ...summary, gaveUp }
  }
  if (event.event !== 'provider_error') return summary
  const status = numberOrNull(event.status)
  const code = nonBlankText(event.code) ?? nonBlankText(event.class)
  const kind = [status, code].filter((part) => part !== null).join(' ') || 'error'
  return {
    count: summary.count + 1,
    byKind: { ...summary.byKind, [kind]: (summary.byKind[kind] ?? 0) + 1 },
    lastStatus: status,
    lastCode: code,
    lastProvider: nonBlankText(event.provider),
    lastMessage: nonBlankText(event.message),
    lastAtMs: numberOrNull(event.t),
    gaveUp: null,
  }
}
