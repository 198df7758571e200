import type { ReactNode } from 'react'
import { surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/** The layout of the messages that are shown in place of a chat. */
export const ChatPlaceholder = ({
  testId,
  role,
  children,
}: {
  testId: string
  role?: 'status'
  children: ReactNode
}) => (
  <div data-testid={testId} role={role} className={cn('flex h-full overflow-y-auto p-qv-page', surfaces.page)}>
    <div className="m-auto wrap-anywhere">{children}</div>
  </div>
)
