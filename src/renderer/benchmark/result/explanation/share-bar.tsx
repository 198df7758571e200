import { radii } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { clampScore } from './score-formats.ts'

/** How much was earned of what could be. A figure always stands beside it. */
export const ShareBar = ({
  share,
  reach = 1,
  className,
}: {
  share: number
  /** How much could be earned, next to the largest of such bars. */
  reach?: number
  className?: string
}) => (
  <span
    aria-hidden
    style={{ width: `${clampScore(reach) * 100}%` }}
    className={cn('block h-1.5 min-w-1 overflow-hidden bg-qv-border', radii.pill, className)}
  >
    <span
      style={{ width: `${Math.max(2, clampScore(share) * 100)}%` }}
      className={cn('block h-full bg-qv-accent', radii.pill)}
    />
  </span>
)
