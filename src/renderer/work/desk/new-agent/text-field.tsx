import { type ReactNode, useId } from 'react'
import { FormLabel, FormTextArea } from '../../../foundation/kit/form-parts.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { fontWeight } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'

/** For what names a group, or a control that names itself. */
export const labelLook = `text-qv-meta text-qv-ink-2 ${fontWeight.medium}`

interface TextFieldProps {
  label: string
  /** What it is called where nobody sees the form around it. */
  name: string
  placeholder?: string
  value: string
  onChange: (value: string) => void
  disabled?: boolean
  /** For commands and paths */
  isMono?: boolean
  /** A box of so many lines */
  rows?: number
  /** Stands at its end */
  children?: ReactNode
}

export function TextField({ label, name, value, onChange, isMono, rows, children, ...field }: TextFieldProps) {
  const id = useId()
  const common = {
    ...field,
    id,
    'aria-label': name,
    value,
    spellCheck: !isMono,
    onChange: ({ target }: { target: { value: string } }) => onChange(target.value),
  }
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <FormLabel htmlFor={id}>{label}</FormLabel>
      {rows ? (
        <FormTextArea {...common} rows={rows} isMono={isMono} />
      ) : (
        <div className="flex gap-2">
          <Input {...common} className={cn(isMono && 'font-mono text-qv-mono')} />
          {children}
        </div>
      )}
    </div>
  )
}
