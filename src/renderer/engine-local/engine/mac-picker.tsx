import { useIntl } from 'react-intl'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import { viewMessages as messages } from './messages.ts'

export function MacPicker({
  macs,
  chosen,
  onChoose,
}: {
  macs: readonly Mac[]
  chosen: Mac
  onChoose: (key: string) => void
}) {
  const label = useIntl().formatMessage(messages.samplingOn)
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className={typeScale.meta}>{label}</span>
      <Segmented
        size="sm"
        aria-label={label}
        data-testid="mlx-sampling-mac"
        className="flex-wrap"
        value={chosen.key}
        onChange={(key) => key !== chosen.key && onChoose(key)}
        options={macs.map(({ key, name }) => ({ value: key, label: name }))}
      />
    </div>
  )
}
