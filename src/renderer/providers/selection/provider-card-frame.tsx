import type { ReactNode } from 'react'
import { spacing, surfaces, transitionColors } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/** A press anywhere on it does what its button does. */
export const ProviderCardFrame = ({
  testId,
  onClick,
  children,
}: {
  testId: string
  onClick?: () => void
  children: ReactNode
}) => (
  // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the keyboard has the button in it
  <div
    data-testid={testId}
    onClick={onClick}
    className={cn(
      'flex min-h-30 min-w-0 flex-col gap-1',
      surfaces.card,
      onClick && `cursor-pointer hover:border-qv-border-strong ${surfaces.hover}`,
      spacing.card,
      transitionColors,
    )}
  >
    {children}
  </div>
)
