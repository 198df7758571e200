import { radii, tabularNums, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import type { ToolProgress } from './tool-notices.ts'

/** How far a running tool is, when it knows how much there is. */
export function ToolProgressBar({ progress, total, message }: Omit<ToolProgress, 'progressToken'>) {
  const percent = total === undefined ? undefined : Math.min(100, (progress / total) * 100)
  return (
    <div className="flex flex-col gap-1.5 px-3.5 py-2.5">
      {message && <p className={cn('wrap-anywhere', typeScale.meta, tabularNums)}>{message}</p>}
      <div
        role="progressbar"
        aria-label={message}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        className={cn('h-1.5 overflow-hidden bg-qv-border', radii.pill)}
      >
        <div
          className={cn(
            'h-full bg-qv-phase-writing',
            radii.pill,
            percent === undefined ? 'w-1/3 animate-qv-indeterminate' : 'transition-[width] duration-300',
          )}
          style={percent === undefined ? undefined : { width: `${percent}%` }}
        />
      </div>
    </div>
  )
}
