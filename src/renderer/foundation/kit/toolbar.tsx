import type { ReactNode } from 'react'
import { rowHeight } from '../look/class-maps.ts'
import { cn } from '../look/cn.ts'
import { SearchField, type SearchFieldProps } from './search-field.tsx'

export function Toolbar({
  search,
  filters,
  actions,
  'aria-label': label,
  className,
}: {
  search?: SearchFieldProps
  filters?: ReactNode
  actions?: ReactNode
  'aria-label'?: string
  className?: string
}) {
  return (
    <div
      role="toolbar"
      aria-label={label}
      data-testid="qv-toolbar"
      className={cn('flex items-center gap-2', rowHeight.default, className)}
    >
      {search && <SearchField {...search} />}
      {filters && <div className="flex items-center gap-2">{filters}</div>}
      {actions && <div className="ml-auto flex items-center gap-2">{actions}</div>}
    </div>
  )
}
