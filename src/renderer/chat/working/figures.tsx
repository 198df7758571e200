import { Children, Fragment, type ReactNode } from 'react'
import { tabularNums, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/** What is known of something that goes on, in one line. Nothing without any of it. */
export function Figures({ testId, children }: { testId: string; children: ReactNode }) {
  const known = Children.toArray(children)
  if (known.length === 0) return null
  return (
    <p data-testid={testId} className={cn(typeScale.meta, tabularNums)}>
      {known.map((figure, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are nothing but text
        <Fragment key={at}>
          {at > 0 && ' · '}
          {figure}
        </Fragment>
      ))}
    </p>
  )
}
