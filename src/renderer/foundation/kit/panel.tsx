import type { ReactNode } from 'react'
import { spacing, surfaces } from '../look/class-maps'
import { cn } from '../look/cn'
import { SectionHeader } from './section-header'

export function Panel({
  title,
  count,
  headerRight,
  header,
  padded = true,
  children,
  className,
}: {
  title?: ReactNode
  count?: number | string
  headerRight?: ReactNode
  /** Replaces the title row. */
  header?: ReactNode
  padded?: boolean
  children?: ReactNode
  className?: string
}) {
  const top = header ?? (title && <SectionHeader className="w-full" title={title} count={count} right={headerRight} />)
  return (
    <section data-testid="qv-panel" className={cn('overflow-hidden', surfaces.card, className)}>
      {top && <div className="flex h-10 items-center border-b border-qv-border px-4">{top}</div>}
      {/* Rows that reach from edge to edge keep their text in line with the title. */}
      <div className={padded ? spacing.card : '[--qv-row-inset:16px]'}>{children}</div>
    </section>
  )
}
