import type { ComponentProps, ReactNode } from 'react'
import {
  fontWeight,
  radii,
  surfaces,
  type Tone,
  tabularNums,
  toneText,
  typeScale,
} from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

type MetricTileProps = Omit<ComponentProps<'div'>, 'children'> & {
  label: ReactNode
  value: ReactNode
  tone?: Tone | null
}

export const MetricTile = ({ label, value, tone, className, ...rest }: MetricTileProps) => (
  <div {...rest} className={cn('flex min-w-0 flex-col gap-0.5 px-3 py-2.5', surfaces.inset, radii.control, className)}>
    <span className={cn('truncate', typeScale.h1, fontWeight.semibold, tabularNums, tone && toneText[tone])}>
      {value}
    </span>
    <span className={typeScale.meta}>{label}</span>
  </div>
)
