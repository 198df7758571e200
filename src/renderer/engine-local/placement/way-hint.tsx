import type { ComponentProps } from 'react'
import { type Tone, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/** A line of small text below one of the placements that the card offers. */
export const WayHint = ({ tone, className, ...line }: ComponentProps<'p'> & { tone?: Tone }) => (
  <p className={cn('wrap-anywhere', typeScale.meta, tone && toneText[tone], className)} {...line} />
)
