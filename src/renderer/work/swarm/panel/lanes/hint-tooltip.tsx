import type { ReactElement } from 'react'
import { TooltipWrapper } from '../../../../foundation/kit/tooltip.tsx'

/** Shows a short text while the pointer is over the child element. */
export const HintTooltip = ({ label, children }: { label: string; children: ReactElement }) => (
  <TooltipWrapper tooltipContent={<p className="whitespace-pre-line">{label}</p>} className="max-w-80">
    {children}
  </TooltipWrapper>
)
