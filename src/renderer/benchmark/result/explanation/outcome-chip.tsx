import Check from 'lucide-react/icons/check'
import X from 'lucide-react/icons/x'
import type { ReactNode } from 'react'
import { Chip } from '../../../foundation/kit/chip.tsx'

export const OutcomeChip = ({ ok, children }: { ok: boolean; children: ReactNode }) => (
  <Chip fit tone={ok ? 'ok' : 'err'} icon={ok ? <Check aria-hidden /> : <X aria-hidden />}>
    {children}
  </Chip>
)
