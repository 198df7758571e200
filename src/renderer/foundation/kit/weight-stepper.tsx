import Minus from 'lucide-react/icons/minus'
import Plus from 'lucide-react/icons/plus'
import { fontWeight, tabularNums } from '../look/class-maps'
import { cn } from '../look/cn'
import { iconButtonClass } from '../look/field-classes'

export const clampWeight = (value: number) => Math.max(1, Math.min(9, value))

/** How much of the work a row takes, from 1 to 9. */
export function WeightStepper({
  value,
  onChange,
  label = 'weight',
}: {
  value: number
  onChange: (value: number) => void
  label?: string
}) {
  return (
    <span className="inline-flex items-center gap-1">
      <button
        type="button"
        aria-label={`Less work (${label})`}
        onClick={() => onChange(clampWeight(value - 1))}
        className={iconButtonClass}
      >
        <Minus aria-hidden />
      </button>
      <span className={cn('w-6 text-center text-qv-body text-qv-accent-text', fontWeight.semibold, tabularNums)}>
        {value}
      </span>
      <button
        type="button"
        aria-label={`More work (${label})`}
        onClick={() => onChange(clampWeight(value + 1))}
        className={iconButtonClass}
      >
        <Plus aria-hidden />
      </button>
    </span>
  )
}
