import { PillSwitch } from '../../foundation/kit/pill-switch.tsx'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

export function SwitchRow({
  label,
  hint,
  ...control
}: {
  label: string
  hint: string
  checked: boolean
  disabled?: boolean
  onChange: (isOn: boolean) => void
}) {
  return (
    <div className="flex items-start gap-3">
      <PillSwitch aria-label={label} {...control} />
      <div className="flex min-w-0 flex-col gap-0.5">
        <span className={cn(typeScale.body, fontWeight.medium)}>{label}</span>
        <p className={typeScale.meta}>{hint}</p>
      </div>
    </div>
  )
}
