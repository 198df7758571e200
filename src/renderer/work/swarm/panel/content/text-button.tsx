import type { ComponentProps } from 'react'
import { focusRing, toneText } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'

/** An unobtrusive button next to text. */
export const TextButton = ({ className, ...rest }: ComponentProps<'button'>) => (
  <button
    type="button"
    {...rest}
    className={cn(
      'cursor-pointer rounded text-qv-meta underline-offset-2 hover:underline',
      toneText.accent,
      focusRing,
      className,
    )}
  />
)
