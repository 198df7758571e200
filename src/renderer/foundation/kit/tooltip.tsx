import * as Primitive from 'radix-ui/tooltip'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '../look/cn.ts'
import { popupMotionClass } from './dropdown-menu.tsx'

export const TooltipProvider = Primitive.Provider
export const Tooltip = Primitive.Root
export const TooltipTrigger = Primitive.Trigger

export function TooltipContent({
  className,
  arrowClassName,
  sideOffset = 0,
  children,
  ...rest
}: ComponentProps<typeof Primitive.Content> & { arrowClassName?: string }) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="tooltip-content"
        collisionPadding={8}
        {...rest}
        sideOffset={sideOffset}
        className={cn(
          'z-200 w-fit max-w-80 rounded-md bg-background-inverse px-3 py-1.5 text-qv-meta text-balance text-text-inverse',
          'origin-(--radix-tooltip-content-transform-origin) data-[state=delayed-open]:animate-qv-enter',
          popupMotionClass,
          className,
        )}
      >
        {children}
        <Primitive.Arrow asChild>
          <span
            className={cn(
              'z-200 block size-2.5 translate-y-[calc(-50%-2px)] rotate-45 rounded-xs bg-background-inverse',
              arrowClassName,
            )}
          />
        </Primitive.Arrow>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

/** Shows a tooltip while the control inside is hovered or has keyboard focus. */
export function TooltipWrapper({
  tooltipContent,
  side = 'top',
  align = 'center',
  className,
  children,
}: {
  tooltipContent: ReactNode
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
  className?: string
  children: ReactNode
}) {
  return (
    <TooltipProvider delayDuration={400}>
      <Tooltip>
        <TooltipTrigger asChild>{children}</TooltipTrigger>
        <TooltipContent side={side} align={align} className={className}>
          {typeof tooltipContent === 'string' ? <p>{tooltipContent}</p> : tooltipContent}
        </TooltipContent>
      </Tooltip>
    </TooltipProvider>
  )
}
