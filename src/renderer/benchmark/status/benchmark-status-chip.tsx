import type { BenchmarkSession, SessionOutcome } from '../../../shared/benchmark/sessions.ts'
import { formatBenchmarkScore } from '../../../shared/benchmark/titles.ts'
import { isNumber } from '../../../shared/checks.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import type { Tone } from '../../foundation/look/class-maps.ts'

export const outcomeLabels: Record<SessionOutcome, string> = {
  running: 'Running',
  finished: 'Finished',
  did_not_finish: 'Did not finish',
  did_not_start: 'Did not start',
}

const tones: Record<SessionOutcome, Tone> = {
  running: 'accent',
  finished: 'ok',
  did_not_finish: 'err',
  did_not_start: 'stopped',
}

export function BenchmarkStatusChip({
  session: { outcome, score, scorerVersion },
}: {
  session: Pick<BenchmarkSession, 'outcome' | 'score' | 'scorerVersion'>
}) {
  const result = isNumber(score) ? formatBenchmarkScore(score, scorerVersion) : 'score missing'
  return (
    <Chip
      tone={tones[outcome]}
      icon={outcome === 'running' && <span aria-hidden className="size-1.5 animate-qv-live rounded-full bg-current" />}
    >
      {outcome === 'finished' ? `${outcomeLabels.finished} · ${result}` : outcomeLabels[outcome]}
    </Chip>
  )
}
