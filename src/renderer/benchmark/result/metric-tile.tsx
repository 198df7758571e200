import type { ReactNode } from 'react'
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

export const MetricTile = ({ label, value, tone }: { label: string; value: ReactNode; tone?: Tone | null }) => (
  <div className={cn('flex min-w-0 flex-col gap-0.5 px-3 py-2.5', surfaces.inset, radii.control)}>
    <span className={cn('truncate', typeScale.h1, fontWeight.semibold, tabularNums, tone && toneText[tone])}>
      {value}
    </span>
    <span className={typeScale.meta}>{label}</span>
  </div>
)
