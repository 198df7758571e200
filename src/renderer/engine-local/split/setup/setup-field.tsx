import type { ReactNode } from 'react'
import type { SplitDiscovery } from '../../../../shared/protocol/mlx-engine/split.ts'
import { fontWeight, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { chipRow, Note } from '../split-parts.tsx'
import { NONE } from '../split-texts.ts'

/** One value of a discovery. `node` is a rank, or null for a value of the whole split. */
interface FieldPlace {
  discovery: SplitDiscovery
  node: number | null
  field: string
}

const isAbout =
  ({ node, field }: FieldPlace) =>
  (entry: { node?: number | null; field: string }) =>
    (entry.node ?? null) === node && entry.field === field

export const gapsOf = (place: FieldPlace) => place.discovery.gaps.filter(isAbout(place))

/** Why the value was not found, or how it was. */
export function FieldFindings(place: FieldPlace) {
  const evidence = place.discovery.evidence.find(isAbout(place))?.evidence
  return (
    <>
      {gapsOf(place).map(({ reason }) => (
        <Note key={reason} tone="err">
          {reason}
        </Note>
      ))}
      {evidence && <Note>{evidence}</Note>}
    </>
  )
}

export function SetupField({
  label,
  chip,
  value,
  className,
  ...place
}: FieldPlace & { label: string; chip?: ReactNode; value: string; className?: string }) {
  const hasGap = gapsOf(place).length > 0
  return (
    <div
      data-testid="mlx-dist-setup-field"
      data-field={place.field}
      data-node={place.node ?? 'cluster'}
      data-found={!hasGap && value !== ''}
      className={cn('flex min-w-0 flex-col gap-0.5', className)}
    >
      <div className={cn(chipRow, 'text-qv-meta text-qv-ink-2', fontWeight.medium)}>
        {label}
        {chip}
      </div>
      {(value || !hasGap) && <p className={cn('wrap-anywhere', typeScale.mono)}>{value || NONE}</p>}
      <FieldFindings {...place} />
    </div>
  )
}
