import { formatGroupedCount } from '../../../shared/benchmark/billing.ts'
import { addCall, addTokens, buildTokenUsage, type ModelTallies } from './model-tallies.ts'
import { sessionCounterTotals } from './session-counters.ts'
import type { TelemetryCall } from './telemetry-calls.ts'
import type { TokenUsageRecord, UsageSource } from './token-usage-record.ts'

/** Adds up the tokens of all calls that the engine logged. */
export function usageFromTelemetry(
  calls: readonly TelemetryCall[],
  agentUsage: unknown,
  source: UsageSource,
): TokenUsageRecord | null {
  const tallies: ModelTallies = new Map()
  let missingCalls = 0
  for (const { model, promptTokens, completionTokens } of calls) {
    const tally = addCall(tallies, model)
    if (promptTokens === null || completionTokens === null) missingCalls++
    else addTokens(tally, promptTokens, completionTokens)
  }

  const counters = sessionCounterTotals(agentUsage)
  const alike = [...tallies.values()].filter(
    ({ counted, prompt, completion }) =>
      counted > 0 && prompt === counters?.prompt && completion === counters.completion,
  )
  const [own] = alike
  if (own && alike.length === 1 && counters && counters.cached !== null) {
    own.cached = counters.cached
    own.cachedKnown = own.counted
  }

  const one = '1 call carried no usage (a dropped stream); its tokens are not in the totals.'
  const many = `${formatGroupedCount(missingCalls)} calls carried no usage (a dropped stream); their tokens are not in the totals.`
  const notes = missingCalls > 0 ? [missingCalls === 1 ? one : many] : []
  return buildTokenUsage(tallies, { source, missingCalls, notes })
}
