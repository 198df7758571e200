import { focusRing, radii, transitionColors } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

export function PillSwitch({
  checked,
  onChange,
  'aria-label': label,
  disabled = false,
}: {
  checked: boolean
  onChange: (checked: boolean) => void
  'aria-label': string
  disabled?: boolean
}) {
  const track = disabled ? 'bg-qv-ink-4' : checked ? 'bg-qv-accent' : 'bg-qv-ink-3 dark:bg-qv-switch-off'
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      data-state={checked ? 'checked' : 'unchecked'}
      disabled={disabled}
      onClick={() => onChange(!checked)}
      className={cn(
        'inline-flex h-5 w-9 shrink-0 items-center p-0.5 disabled:pointer-events-none',
        track,
        radii.pill,
        focusRing,
        transitionColors,
      )}
    >
      <span
        className={cn(
          'size-4 rounded-full transition-[translate] duration-120 ease-qv',
          disabled ? 'bg-qv-surface-2' : 'bg-white',
          checked && 'translate-x-4',
        )}
      />
    </button>
  )
}
