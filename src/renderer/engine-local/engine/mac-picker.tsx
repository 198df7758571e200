import { useIntl } from 'react-intl'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import { isMacReachable } from '../../serving/macs/mac-permissions.ts'
import { macStateLabel } from '../../serving/macs/mac-texts.ts'

/**
 * Shown if there is more than one Mac to choose from. The chosen Mac stays selected while it's offline, and is marked
 * as offline.
 */
export function MacPicker({
  label,
  macs,
  chosen,
  onChoose,
  testId,
}: {
  label: string
  macs: readonly Mac[]
  chosen: Mac
  onChoose: (mac: Mac) => void
  testId: string
}) {
  const intl = useIntl()
  if (macs.length < 2) return null
  const labelOf = (mac: Mac) =>
    isMacReachable(mac) ? mac.name : `${mac.name} · ${macStateLabel(intl, mac.online ? 'off' : 'offline')}`
  return (
    <div data-testid={testId} className="flex flex-wrap items-center gap-2">
      <span className={typeScale.meta}>{label}</span>
      <Segmented
        size="sm"
        aria-label={label}
        className="max-w-full flex-wrap"
        value={chosen.key}
        onChange={(key) => key !== chosen.key && onChoose(macs.find((mac) => mac.key === key)!)}
        options={macs.map((mac) => ({ value: mac.key, label: labelOf(mac) }))}
      />
    </div>
  )
}
