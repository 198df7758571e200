import { parseReliabilityStep, type ReliabilityStep } from '../../../../../shared/benchmark/publishability.ts'
import { isForge2 } from '../../../../../shared/benchmark/tiers.ts'
import type { BenchmarkVerdict } from '../../../../../shared/benchmark/verdict.ts'
import { isNumber } from '../../../../../shared/checks.ts'
import { membersOf } from '../../../../../shared/is-record.ts'

interface ForgeScoreSteps {
  reliability: ReliabilityStep
  /** What the tests earned, before anything multiplied it. */
  tests: number
  critical: number
  /** Before any cap. */
  earned: number
}

/** The chain that makes a Vivod 2.0 score; nothing when one of its links was not recorded. */
export function forgeScoreSteps(verdict: BenchmarkVerdict, scorerVersion: string): ForgeScoreSteps | undefined {
  const reliability = isForge2(scorerVersion) && parseReliabilityStep(verdict.reliability)
  const { pre_severity_score: tests, multiplier: critical } = membersOf(verdict.critical)
  const { rawScore: earned } = verdict
  if (!reliability || !isNumber(tests) || !isNumber(critical) || !isNumber(earned)) return
  return { reliability, tests, critical, earned }
}
