import ChevronRight from 'lucide-react/icons/chevron-right'
import { cn } from '../look/cn.ts'

/** Stands before what can be folded, and points down while that is open. */
export const FoldChevron = ({ isOpen, className }: { isOpen: boolean; className?: string }) => (
  <ChevronRight
    aria-hidden
    className={cn(
      'size-4 shrink-0 text-qv-ink-3 transition-transform duration-120 ease-qv',
      isOpen && 'rotate-90',
      className,
    )}
  />
)
