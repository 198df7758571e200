import type { ComponentProps } from 'react'
import { cn } from '../look/cn.ts'

/** Says beside a field or a row what went wrong with it. */
export const ErrorLine = ({ className, ...line }: ComponentProps<'p'>) => (
  <p role="alert" className={cn('text-qv-meta text-qv-err wrap-anywhere', className)} {...line} />
)
