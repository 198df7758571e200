import type { ReactNode } from 'react'
import { fontWeight, type Tone, tabularNums, toneText, typeScale } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'

export interface KeyValueItem {
  key: string
  label: ReactNode
  value: ReactNode
  mono?: boolean
  tone?: Tone
}

export function KeyValueList({
  items,
  dense = false,
  'aria-label': label,
  className,
}: {
  items: readonly KeyValueItem[]
  dense?: boolean
  'aria-label'?: string
  className?: string
}) {
  return (
    <dl data-testid="qv-key-value" aria-label={label} className={cn('flex flex-col', className)}>
      {items.map(({ key, label, value, mono, tone }) => (
        <div
          key={key}
          data-testid="qv-key-value-row"
          className={cn(
            'flex items-center justify-between gap-4 border-t border-qv-border px-(--qv-row-inset) py-1 first:border-t-0',
            dense ? 'min-h-qv-row-dense' : 'min-h-qv-row',
          )}
        >
          <dt className={cn('min-w-0 wrap-break-word', typeScale.meta)}>{label}</dt>
          <dd
            className={cn(
              'max-w-2/3 shrink-0 text-right wrap-anywhere',
              fontWeight.medium,
              tabularNums,
              mono ? typeScale.mono : typeScale.body,
              tone && toneText[tone],
            )}
          >
            {value}
          </dd>
        </div>
      ))}
    </dl>
  )
}
