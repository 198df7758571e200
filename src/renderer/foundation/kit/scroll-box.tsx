import type { HTMLAttributes, Ref } from 'react'
import { focusRing } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

interface ScrollBoxProps extends HTMLAttributes<HTMLElement> {
  as?: 'div' | 'pre' | 'span'
  ref?: Ref<HTMLElement>
}

/** A box for text that may not fit. It can take focus, so that the text can be scrolled with the keyboard. */
export const ScrollBox = ({ as: Box = 'div', ref, className, ...rest }: ScrollBoxProps) => (
  <Box
    ref={ref as Ref<HTMLDivElement & HTMLPreElement>}
    tabIndex={0}
    {...rest}
    className={cn('overflow-auto', focusRing, 'focus-visible:-outline-offset-2', className)}
  />
)
