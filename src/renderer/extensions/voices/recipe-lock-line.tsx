import Lock from 'lucide-react/icons/lock'
import LockOpen from 'lucide-react/icons/lock-open'
import { useIntl } from 'react-intl'
import type { RecipeLock } from '../../engine-client/media/voice-gen-client.ts'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { recipeLockLineMessages as messages } from './messages.ts'

const SHOWN_FINGERPRINT_CHARS = 12

export function RecipeLockLine({ lock: { checked, fingerprint = '', source = '', reason } }: { lock: RecipeLock }) {
  const { formatMessage } = useIntl()
  const Icon = checked ? Lock : LockOpen
  return (
    <p data-testid="recipe-lock" data-checked={checked} className={cn('flex gap-1.5 wrap-anywhere', typeScale.meta)}>
      <Icon aria-hidden className="h-lh w-3 shrink-0" />
      {checked
        ? formatMessage(messages.checked, { fingerprint: fingerprint.slice(0, SHOWN_FINGERPRINT_CHARS), source })
        : formatMessage(messages.notChecked, { reason: reason || formatMessage(messages.noReason) })}
    </p>
  )
}
