import { useState } from 'react'
import { Chip } from '../../../../foundation/kit/chip.tsx'
import { Input } from '../../../../foundation/kit/input.tsx'
import { tabularNums } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'
import { useUnsavedWork } from '../../../../foundation/navigation/unsaved-work.ts'
import { clampSamplingValue, type SamplingKnobId } from './swarm-sampling.ts'

/** One value, which is taken when its field is left. */
export function SamplingKnobInput({
  id,
  value,
  readOnly,
  placeholder = 'model default',
  onCommit,
}: {
  id: SamplingKnobId
  value: number | undefined
  readOnly: boolean
  placeholder?: string
  /** Answers false when it could not be stored. */
  onCommit: (value: number | undefined) => unknown
}) {
  /** Null while nothing was typed that has not been taken. */
  const [typed, setTyped] = useState<string | null>(null)

  const commit = async () => {
    if (typed === null) return true
    setTyped(null)
    return onCommit(typed.trim() === '' ? undefined : clampSamplingValue(id, Number(typed.replace(',', '.'))))
  }
  useUnsavedWork(() => typed !== null, { save: commit })

  if (readOnly)
    return value === undefined ? (
      <span className="flex h-5 items-center text-qv-meta text-qv-ink-3">{placeholder}</span>
    ) : (
      <span className="flex h-5 items-center">
        <Chip title={`${id} = ${value}`}>{value}</Chip>
      </span>
    )

  return (
    <Input
      inputMode="decimal"
      placeholder={placeholder}
      aria-label={`${id} sampling value`}
      value={typed ?? value ?? ''}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={commit}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      className={cn('h-7 px-2 text-right text-qv-meta placeholder:text-[11px]', tabularNums)}
    />
  )
}
