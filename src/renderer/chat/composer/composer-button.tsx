import type { ComponentProps } from 'react'
import { Button } from '../../foundation/kit/button.tsx'
import { TooltipWrapper } from '../../foundation/kit/tooltip.tsx'

/** An icon in the composer's row of buttons. Its tooltip says its name, or `hint`. */
export function ComposerButton({
  label,
  hint = label,
  ...button
}: { label: string; hint?: string } & ComponentProps<typeof Button>) {
  return (
    <TooltipWrapper tooltipContent={hint}>
      <Button variant="ghost" iconOnly aria-label={label} {...button} />
    </TooltipWrapper>
  )
}
