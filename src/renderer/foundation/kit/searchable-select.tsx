import ChevronDown from 'lucide-react/icons/chevron-down'
import { type KeyboardEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { disabledControl, focusRing, radii, surfaces, transitionColors } from '../look/class-maps'
import { cn } from '../look/cn'
import { OptionList, OptionRow, optionId, revealOption } from './option-list'
import { Spinner } from './spinner'

export interface SelectOption {
  value: string
  label: string
  disabled?: boolean
}

/** A single choice among option records, which may carry further fields for `renderOption`. */
export function SearchableSelect<Option extends SelectOption>({
  options,
  value,
  onChange,
  placeholder,
  'aria-label': label,
  disabled = false,
  loading = false,
  renderOption = (option) => option.label,
  optionTestId,
  className,
}: {
  options: readonly Option[]
  value: Option | null | undefined
  onChange: (option: Option) => void
  placeholder?: string
  'aria-label'?: string
  disabled?: boolean
  loading?: boolean
  renderOption?: (option: Option, place: 'value' | 'option') => ReactNode
  optionTestId?: (option: Option) => string
  className?: string
}) {
  const listId = useId()
  const [wantsOpen, setOpen] = useState(false)
  const [active, setActive] = useState(0)
  const off = disabled || loading || options.length === 0
  const open = wantsOpen && !off
  const chosen = Math.max(
    0,
    options.findIndex((option) => option.value === value?.value),
  )
  const values = options.map((option) => option.value).join('\n')

  // biome-ignore lint/correctness/useExhaustiveDependencies: other options start the choice anew
  useEffect(() => {
    if (open) setActive(chosen)
  }, [open, chosen, values])

  const choose = (option: Option) => {
    if (option.disabled) return
    onChange(option)
    setOpen(false)
  }

  const press = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      event.preventDefault()
      if (!open) return setOpen(true)
      const target = Math.max(0, Math.min(options.length - 1, active + step))
      setActive(target)
      revealOption(listId, target)
    } else if (event.key === 'Enter' && open) {
      event.preventDefault()
      const option = options[active]
      if (option) choose(option)
    }
  }

  const control = (
    <button
      type="button"
      role="combobox"
      aria-haspopup="listbox"
      aria-expanded={open}
      aria-controls={listId}
      aria-activedescendant={open ? optionId(listId, active) : undefined}
      aria-label={label}
      disabled={off}
      onClick={() => setOpen(!open)}
      onKeyDown={press}
      className={cn(
        'flex h-8 w-full items-center gap-2 bg-qv-surface pr-2.5 pl-3 text-left text-qv-body text-qv-ink',
        surfaces.outline,
        radii.control,
        disabledControl,
        focusRing,
        transitionColors,
        className,
      )}
    >
      <span className={cn('min-w-0 flex-1 truncate', !value && 'text-qv-ink-3')}>
        {value ? renderOption(value, 'value') : placeholder}
      </span>
      {loading ? (
        <Spinner className="size-4 shrink-0 text-qv-ink-3" />
      ) : (
        <ChevronDown aria-hidden className="size-4 shrink-0 text-qv-ink-3" />
      )}
    </button>
  )

  return (
    <OptionList id={listId} open={open} onClose={() => setOpen(false)} label={label} active={chosen} control={control}>
      {options.map((option, index) => (
        <OptionRow
          key={option.value}
          id={optionId(listId, index)}
          selected={option.value === value?.value}
          active={index === active}
          disabled={option.disabled}
          onChoose={() => choose(option)}
          onPoint={() => setActive(index)}
          testId={optionTestId?.(option)}
          className={option.disabled ? 'text-qv-ink-3' : undefined}
        >
          <span className="min-w-0 flex-1 truncate">{renderOption(option, 'option')}</span>
        </OptionRow>
      ))}
    </OptionList>
  )
}
