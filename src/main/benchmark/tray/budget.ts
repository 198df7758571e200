import { parseBenchBudget } from '../../../shared/benchmark/activity'
import type { BenchmarkTrayState } from '../run-state'
import type { BenchmarkTools } from '../tools/check-tools'

/** Whether the line was the harness's own count of calls. */
export function applyBudgetLine(tray: BenchmarkTrayState, line: string): boolean {
  const budget = parseBenchBudget(line)
  if (!budget) return false
  tray.callsFinal = true
  tray.callsUsed = budget.callsUsed ?? tray.callsUsed
  tray.callBudget = budget.maxCalls ?? tray.callBudget
  return true
}

/** How many calls a tier allows; null when the harness does not say. */
export const probeCallBudget = async (
  _tools: BenchmarkTools,
  _harness: string,
  _scorerVersion: string,
): Promise<number | null> => null
