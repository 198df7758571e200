import type { ReactNode } from 'react'
import { focusRing } from '../foundation/look/class-maps.ts'
import { cn } from '../foundation/look/cn.ts'

export const BrowserLink = ({
  href,
  className,
  children,
}: {
  href: string
  className?: string
  children: ReactNode
}) => (
  <a
    href={href}
    onClick={(event) => {
      event.preventDefault()
      event.stopPropagation()
      void window.desktopBridge.openExternal(href)
    }}
    className={cn('rounded text-qv-accent-text underline underline-offset-2 wrap-anywhere', focusRing, className)}
  >
    {children}
  </a>
)
