import { resumeSessionPath } from '../../engine/activity/needs-you.ts'
import { pathForSwarmTarget } from '../../foundation/navigation/page-paths.ts'

/** Where a view of this name lies, as the main process names views. */
export function viewPath(view: string, argument?: string): string {
  if (argument) {
    if (view === 'settings') return `/settings?section=${argument}`
    if (view === 'quorvane-swarm') return pathForSwarmTarget(argument)
    if (view === 'pair') return resumeSessionPath(argument)
  }
  return `/${view}`
}
