import type { ReactNode } from 'react'
import { radii, type Tone, tabularNums, toneFill } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'
import type { OutputKind } from './split-lane-output.ts'

/** Labels the text that follows: which attempt it's from, and whether the model wrote it. */
export const OutputLabelChip = ({
  tone,
  kind,
  title,
  children,
}: {
  tone: Tone
  kind: OutputKind
  title?: string
  children: ReactNode
}) => (
  <span
    data-said-kind={kind}
    data-tone={tone}
    title={title}
    className={cn(
      'inline-flex h-4.5 items-center px-1.5 text-qv-zone tracking-normal whitespace-nowrap',
      'font-bold',
      toneFill[tone],
      radii.control,
      tabularNums,
    )}
  >
    {children}
  </span>
)
