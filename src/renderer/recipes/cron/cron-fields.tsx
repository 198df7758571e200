import { type ReactNode, useState } from 'react'
import { Input } from '../../foundation/kit/input.tsx'
import { ThemedSelect } from '../../foundation/kit/themed-select.tsx'
import { tabularNums } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/**
 * A phrase and the fields that belong to it, which always stay on the same line. Lines only break between such phrases.
 */
export const LabelledFields = ({ words, children }: { words: string; children: ReactNode }) => (
  <div className="flex items-center gap-2">
    <span className="whitespace-nowrap text-qv-ink-2">{words}</span>
    {children}
  </div>
)

export function CronSelect<Value extends string>({
  label,
  options,
  value,
  onChange,
  className = 'w-32',
}: {
  label: string
  options: readonly { value: Value; label: string }[]
  value: string
  onChange: (value: Value) => void
  className?: string
}) {
  return (
    <ThemedSelect
      aria-label={label}
      options={options}
      value={options.find((option) => option.value === value)}
      onChange={(option) => option && onChange(option.value)}
      isSearchable={false}
      blurOnChoose={false}
      className={className}
    />
  )
}

export function CronNumberField({
  label,
  range: [min, max],
  value,
  onChange,
  waitsWithCorrection = false,
}: {
  label: string
  range: readonly [min: number, max: number]
  value: string
  onChange: (text: string) => void
  /**
   * Whether to keep showing the typed text until the field loses focus. Set this if the value is corrected on each key
   * press, which would otherwise make typing impossible.
   */
  waitsWithCorrection?: boolean
}) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      type="number"
      aria-label={label}
      min={min}
      max={max}
      value={typed ?? value}
      onChange={({ target }) => {
        if (waitsWithCorrection) setTyped(target.value)
        onChange(target.value)
      }}
      onFocus={({ target }) => target.select()}
      onBlur={() => setTyped(undefined)}
      className={cn('w-12 px-1 text-center [&::-webkit-inner-spin-button]:appearance-none', tabularNums)}
    />
  )
}
