import type { RuleScope } from '../../../../shared/supervisor/rule.ts'

export type ScopeChoice = 'permanent' | 'until' | 'while'

/** Converts a local date and time, as typed in a field, to ISO format. */
function localInputToIso(typed: string): string | null {
  const date = new Date(typed)
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}

/** Returns null while the user hasn't entered everything that the choice needs. */
export function buildRuleScope(
  choice: ScopeChoice,
  end: string,
  condition: string,
  askAgain: string,
): RuleScope | null {
  if (choice === 'permanent') return 'Permanent'
  const moment = localInputToIso(choice === 'until' ? end : askAgain)
  if (moment === null) return null
  if (choice === 'until') return { TemporaryUntil: moment }
  return condition.trim() ? { TemporaryWhile: { condition: condition.trim(), confirm_by: moment } } : null
}
