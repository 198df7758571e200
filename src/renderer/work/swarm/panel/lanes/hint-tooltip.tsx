import type { ReactElement } from 'react'
import { TooltipWrapper } from '../../../../foundation/kit/tooltip.tsx'

/** A few words about its one child, while the pointer rests on that. */
export const HintTooltip = ({ label, children }: { label: string; children: ReactElement }) => (
  <TooltipWrapper tooltipContent={<p className="whitespace-pre-line">{label}</p>} className="max-w-80">
    {children}
  </TooltipWrapper>
)
