import type { HTMLAttributes, Ref } from 'react'
import { focusRing } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

interface ScrollBoxProps extends HTMLAttributes<HTMLElement> {
  as?: 'div' | 'pre' | 'span'
  ref?: Ref<HTMLElement>
}

/** For a text that may be more than there is room for. The keyboard stops at it, so that it can scroll it too. */
export const ScrollBox = ({ as: Box = 'div', ref, className, ...rest }: ScrollBoxProps) => (
  <Box
    ref={ref as Ref<HTMLDivElement & HTMLPreElement>}
    tabIndex={0}
    {...rest}
    className={cn('overflow-auto', focusRing, 'focus-visible:-outline-offset-2', className)}
  />
)
