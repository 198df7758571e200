import type { ComponentProps } from 'react'
import { cn } from '../../../../foundation/look/cn.ts'

/**
 * The button of a row that is pressed as a whole. Such a row holds controls of its own, which a button must not. So the
 * row (`relative`) answers every click, also those of this small button, whose focus shows around the whole row.
 */
export const RowButton = ({ className, ...rest }: ComponentProps<'button'> & { 'aria-label': string }) => (
  <button
    type="button"
    {...rest}
    className={cn(
      'flex shrink-0 cursor-pointer outline-none after:pointer-events-none after:absolute after:inset-0',
      'after:rounded-qv-control focus-visible:after:outline-2 focus-visible:after:-outline-offset-2',
      'focus-visible:after:outline-ring focus-visible:after:outline-solid',
      className,
    )}
  />
)
