import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import {
  focusRing,
  fontWeight,
  radii,
  surfaces,
  tabularNums,
  transitionColors,
} from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { type NavItem, navItemLabel } from './nav-items.ts'

export function NavItemButton({
  item,
  active,
  onClick,
  chip,
}: {
  item: NavItem
  active: boolean
  onClick: () => void
  chip?: ReactNode
}) {
  const intl = useIntl()
  const { icon: Icon, id, getTag } = item
  return (
    <button
      type="button"
      aria-current={active ? 'page' : undefined}
      data-tour={`nav-${id}`}
      onClick={onClick}
      className={cn(
        'flex h-8 w-full shrink-0 items-center gap-2.5 px-2.5 text-left text-qv-body text-qv-ink',
        // Smaller in a short window, where the engine's card needs the space.
        '[@media(max-height:56rem)]:h-7',
        active ? `${surfaces.inset} ${fontWeight.medium}` : surfaces.hover,
        radii.control,
        focusRing,
        transitionColors,
      )}
    >
      <Icon className={cn('size-4 shrink-0', active ? 'text-qv-ink' : 'text-qv-ink-3')} />
      <span className="min-w-0 flex-1 truncate">{navItemLabel(item, intl)}</span>
      {getTag && (
        <span className={cn('text-qv-meta', tabularNums, active ? 'text-qv-accent-text' : 'text-qv-ink-3')}>
          {getTag()}
        </span>
      )}
      {chip}
    </button>
  )
}
