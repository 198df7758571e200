import ChevronRight from 'lucide-react/icons/chevron-right'
import KeyRound from 'lucide-react/icons/key-round'
import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { useExtensionListStatus } from '../../foundation/config/config-provider.tsx'
import { SectionHeader } from '../../foundation/kit/section-header.tsx'
import { SettingAlert } from '../../foundation/kit/setting-alert.tsx'
import { Skeleton } from '../../foundation/kit/skeleton.tsx'
import { focusRing, fontWeight, surfaces, transitionColors, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { listPermissionRuleEntries } from './permission-rules.ts'
import { ToolPermissionModal } from './tool-permission-modal.tsx'

export const KeyBadge = () => (
  <span
    aria-hidden
    className="flex size-10 shrink-0 items-center justify-center rounded-full bg-background-inverse text-text-inverse"
  >
    <KeyRound className="size-4.5" />
  </span>
)

function PermissionRuleItem({ title, description }: { title: string; description: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <li>
      <button
        type="button"
        onClick={() => setOpen(true)}
        className={cn(
          'flex w-full items-center gap-4 px-4 py-3 text-left',
          surfaces.hover,
          transitionColors,
          focusRing,
          'focus-visible:-outline-offset-2',
        )}
      >
        <span className="flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere">
          <span className={cn(typeScale.body, fontWeight.semibold)}>{title}</span>
          <span className={cn('line-clamp-2', typeScale.meta)}>{description}</span>
        </span>
        <ChevronRight aria-hidden className="size-4 shrink-0 text-qv-ink-3" />
      </button>
      {isOpen && <ToolPermissionModal extensionName={title} onClose={() => setOpen(false)} />}
    </li>
  )
}

/**
 * Lists the enabled extensions, which are only read when the list is first rendered. Clicking an extension opens the
 * rules for its tools.
 */
export function PermissionRuleList({ heading }: { heading: string }) {
  const { data, error } = useExtensionListStatus()
  const entries = data && listPermissionRuleEntries(data.extensions)

  return (
    <section>
      <SectionHeader title={heading} />
      {error !== undefined && <SettingAlert failure={{ of: 'read', reason: errorText(error) }} />}
      {!entries && error === undefined && <Skeleton className="h-48 w-full" />}
      {entries && (
        <ul className={cn('divide-y divide-qv-border overflow-hidden', surfaces.card)}>
          {entries.map(({ name, type, description }) => (
            <PermissionRuleItem key={`${type} ${name}`} title={name} description={description ?? ''} />
          ))}
        </ul>
      )}
    </section>
  )
}
