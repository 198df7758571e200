import type { RuleScope } from '../../../../shared/supervisor/rule.ts'

export type ScopeChoice = 'permanent' | 'until' | 'while'

/** The moment that a field for a local date and time holds. */
function momentOf(typed: string): string | null {
  const date = new Date(typed)
  return Number.isNaN(date.getTime()) ? null : date.toISOString()
}

/** Null while something is still to be said. */
export function buildRuleScope(
  choice: ScopeChoice,
  end: string,
  condition: string,
  askAgain: string,
): RuleScope | null {
  if (choice === 'permanent') return 'Permanent'
  const moment = momentOf(choice === 'until' ? end : askAgain)
  if (moment === null) return null
  if (choice === 'until') return { TemporaryUntil: moment }
  return condition.trim() ? { TemporaryWhile: { condition: condition.trim(), confirm_by: moment } } : null
}
