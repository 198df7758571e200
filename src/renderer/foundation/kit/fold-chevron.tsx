import ChevronRight from 'lucide-react/icons/chevron-right'
import { cn } from '../look/cn.ts'

/** The arrow in front of something that can be collapsed. Points down while the content is expanded. */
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
