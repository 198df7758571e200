import Eye from 'lucide-react/icons/eye'
import { toneText } from '../../../../foundation/look/class-maps.ts'
import { cn } from '../../../../foundation/look/cn.ts'

/** Marks the work of a supervisor. */
export const SupervisionIcon = ({ className }: { className?: string }) => (
  <Eye aria-hidden className={cn('size-3.5 shrink-0', toneText.accent, className)} />
)
