import { surfaces } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { Loader } from '../mascot/loader.tsx'

/** Stands until the application's code has arrived. */
export function LoadingScreen() {
  return (
    <div className={cn('fixed inset-0', surfaces.page)}>
      <div className="absolute bottom-6 left-6 flex items-center gap-3">
        <Loader className="size-8" />
        <span className="text-text-secondary">Loading...</span>
      </div>
    </div>
  )
}
