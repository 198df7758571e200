import type { ReactNode } from 'react'
import { Panel } from '../../foundation/kit/panel.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'

/** A part of a result. It reaches from edge to edge of the panel around all of them. */
export const ResultSection = ({
  title,
  count,
  note,
  padded = true,
  testId,
  children,
}: {
  title: string
  count?: number
  note?: string
  padded?: boolean
  testId?: string
  children: ReactNode
}) => (
  <div data-testid={testId}>
    <Panel
      title={title}
      count={count}
      headerRight={note && <span className={typeScale.meta}>{note}</span>}
      padded={false}
      className="rounded-none border-x-0 border-b-0"
    >
      {padded ? <div className="flex flex-col gap-4 p-4">{children}</div> : children}
    </Panel>
  </div>
)
