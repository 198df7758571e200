import { fontWeight, radii, tabularNums, toneFill } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { scoreTone } from './score-formats.ts'

/** A score, colored by how good it is. */
export function ScoreChip({ score, hasFourDecimals }: { score: number | null; hasFourDecimals: boolean }) {
  const tone = score === null ? 'stopped' : scoreTone(score)
  const figure = score !== null && (hasFourDecimals ? score.toFixed(4) : Math.round(score * 100))
  return (
    <span
      data-testid="score-chip"
      data-tone={tone}
      className={cn(
        'inline-flex h-5 shrink-0 items-center justify-center text-qv-meta',
        hasFourDecimals ? 'w-14' : 'w-9',
        fontWeight.semibold,
        tabularNums,
        radii.control,
        toneFill[tone],
      )}
    >
      {figure === false ? '—' : figure}
    </span>
  )
}
