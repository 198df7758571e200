import { ProgressBar } from '../../../foundation/kit/progress-bar.tsx'
import { tabularNums, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import type { ToolProgress } from './tool-notices.ts'

/** How far a running tool is, when it knows how much there is. */
export function ToolProgressBar({ progress, total, message }: Omit<ToolProgress, 'progressToken'>) {
  return (
    <div className="flex flex-col gap-1.5 px-3.5 py-2.5">
      {message && <p className={cn('wrap-anywhere', typeScale.meta, tabularNums)}>{message}</p>}
      <ProgressBar label={message} percent={total && (progress / total) * 100} fill="bg-qv-phase-writing" />
    </div>
  )
}
