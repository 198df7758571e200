import { ProgressBar } from '../foundation/kit/progress-bar.tsx'
import { type Phase, phaseDot, type Tone, toneDot } from '../foundation/look/class-maps.ts'

/** A thin bar, filled to a fraction. It takes the color of a phase, or of a tone if there is no phase. */
export function MeterBar({
  fraction,
  label,
  tone = 'accent',
  phase,
  className,
}: {
  fraction: number
  label: string
  tone?: Tone
  phase?: Phase
  className?: string
}) {
  return (
    <ProgressBar
      percent={Math.round((fraction || 0) * 100)}
      label={label}
      fill={phase ? phaseDot[phase] : toneDot[tone]}
      className={className}
    />
  )
}
