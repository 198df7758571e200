import CircleAlert from 'lucide-react/icons/circle-alert'
import RotateCcw from 'lucide-react/icons/rotate-ccw'
import type { ReactNode } from 'react'
import { Button } from '../../foundation/kit/button.tsx'
import { Disclosure } from '../../foundation/kit/disclosure.tsx'
import { fontWeight, radii, toneText } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

/** Says what cut an answer short and, where that helps, offers to ask again. */
export function FailureNotice({
  name,
  headline,
  children,
  retry,
  details,
  detailsTestId,
  ...data
}: {
  /** Begins the names by which tests find the parts. */
  name: string
  headline: string
  children?: ReactNode
  retry?: { label: string; onRetry: () => void }
  details: { label: string; text: string }
  detailsTestId: string
  [data: `data-${string}`]: string
}) {
  return (
    <div
      {...data}
      role="alert"
      data-testid={`${name}-notice`}
      className={cn('flex flex-col gap-2.5 border border-qv-err bg-qv-surface p-3.5', radii.card)}
    >
      <div className="flex items-start gap-2.5">
        <CircleAlert aria-hidden className={cn('mt-0.5 size-4 shrink-0', toneText.err)} />
        <div className="min-w-0 flex-1 space-y-1 text-qv-body wrap-anywhere text-qv-ink-2">
          <p data-testid={`${name}-headline`} className={cn('text-qv-ink', fontWeight.semibold)}>
            {headline}
          </p>
          {children}
        </div>
        {retry && (
          <Button variant="primary" icon={<RotateCcw />} data-testid={`${name}-retry`} onClick={retry.onRetry}>
            {retry.label}
          </Button>
        )}
      </div>
      <Disclosure variant="plain" title={details.label} testId={`${name}-details`}>
        <pre
          data-testid={detailsTestId}
          className={cn(
            'max-h-60 overflow-y-auto bg-qv-surface-2 p-2.5 font-mono text-qv-mono wrap-anywhere whitespace-pre-wrap text-qv-ink-2',
            radii.control,
          )}
        >
          {details.text}
        </pre>
      </Disclosure>
    </div>
  )
}
