import Pause from 'lucide-react/icons/pause'
import { Chip } from '../../foundation/kit/chip.tsx'
import { StatusDot } from '../../foundation/kit/status-dot.tsx'

export const RunningBadge = ({ children }: { children: string }) => (
  <Chip tone="ok" icon={<StatusDot live className="size-1.5 bg-current" />}>
    {children}
  </Chip>
)

export const PausedBadge = ({ children }: { children: string }) => (
  <Chip tone="stopped" icon={<Pause aria-hidden />}>
    {children}
  </Chip>
)
