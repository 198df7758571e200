import type { ReactNode } from 'react'
import { fontWeight, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

export const RailSection = ({
  title,
  why,
  icon,
  testId,
  children,
}: {
  title: string
  why?: string
  icon: ReactNode
  testId: string
  children: ReactNode
}) => (
  <section data-testid={testId} className="flex flex-col gap-2.5">
    <div>
      <h3
        className={cn('flex items-center gap-2 text-qv-h2 [&_svg]:size-4 [&_svg]:text-qv-ink-3', fontWeight.semibold)}
      >
        {icon}
        {title}
      </h3>
      {why && <p className={cn('mt-0.5', typeScale.meta)}>{why}</p>}
    </div>
    {children}
  </section>
)
