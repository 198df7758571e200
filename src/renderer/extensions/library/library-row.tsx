import type { MouseEvent, ReactNode } from 'react'
import { SectionHeader } from '../../foundation/kit/section-header.tsx'
import { focusRing, fontWeight, radii, surfaces, transitionColors } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'

export interface LibraryRowProps {
  title: string
  label?: string
  preview?: string
  selected: boolean
  onSelect: () => void
  onContextMenu?: (event: MouseEvent) => void
  testId: string
}

export function LibraryRow({ title, label, preview, selected, onSelect, onContextMenu, testId }: LibraryRowProps) {
  const quiet = cn('text-qv-meta', selected ? 'text-qv-accent-ink-2' : 'text-qv-ink-3')
  return (
    <button
      type="button"
      data-testid={testId}
      aria-current={selected || undefined}
      onClick={onSelect}
      onContextMenu={onContextMenu}
      className={cn(
        'flex w-full flex-col gap-0.5 px-3 py-2 text-left',
        selected ? surfaces.selected : `text-qv-ink ${surfaces.hover}`,
        radii.control,
        focusRing,
        transitionColors,
      )}
    >
      <span className="flex w-full items-baseline justify-between gap-3">
        <span className={cn('truncate text-qv-body', fontWeight.medium)}>{title}</span>
        {label && (
          <span data-testid="library-row-label" className={cn('shrink-0', quiet)}>
            {label}
          </span>
        )}
      </span>
      {preview && (
        <span data-testid="library-row-preview" className={cn('line-clamp-2 wrap-anywhere', quiet)}>
          {preview}
        </span>
      )}
    </button>
  )
}

export const LibrarySection = ({ title, count, children }: { title: string; count: number; children: ReactNode }) => (
  <section className="pt-2">
    <SectionHeader title={title} count={count} className="px-3" />
    <div className="flex flex-col gap-0.5">{children}</div>
  </section>
)
