import Minus from 'lucide-react/icons/minus'
import Plus from 'lucide-react/icons/plus'
import { useIntl } from 'react-intl'
import { fontWeight, tabularNums } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { iconButtonClass } from '../look/field-classes.ts'
import { weightStepperMessages as messages } from './messages.ts'

export const clampWeight = (value: number) => Math.max(1, Math.min(9, value))

/** Sets how large a share of the work one entry of a list gets, from 1 to 9. */
export function WeightStepper({
  value,
  onChange,
  label: name,
}: {
  value: number
  onChange: (value: number) => void
  label?: string
}) {
  const { formatMessage } = useIntl()
  const label = name ?? formatMessage(messages.weight)
  return (
    <span className="inline-flex items-center gap-1">
      <button
        type="button"
        aria-label={formatMessage(messages.lessWork, { label })}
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
        aria-label={formatMessage(messages.moreWork, { label })}
        onClick={() => onChange(clampWeight(value + 1))}
        className={iconButtonClass}
      >
        <Plus aria-hidden />
      </button>
    </span>
  )
}
