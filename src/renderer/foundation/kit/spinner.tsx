import LoaderCircle from 'lucide-react/icons/loader-circle'
import type { ComponentProps, ReactNode } from 'react'
import { typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

/** Turns while something is on its way. In a button or a chip it has the size of their icons. */
export const Spinner = ({ className, ...rest }: ComponentProps<typeof LoaderCircle>) => (
  <LoaderCircle aria-hidden={!rest['aria-label']} {...rest} className={cn('size-4 animate-spin', className)} />
)

/** Stands in the place of what is on its way, and says what that is. */
export const LoadingLine = ({ className, children }: { className?: string; children: ReactNode }) => (
  <p role="status" className={cn('flex items-center gap-2', typeScale.bodyMuted, className)}>
    <Spinner />
    {children}
  </p>
)
