import CircleCheck from 'lucide-react/icons/circle-check'
import Lock from 'lucide-react/icons/lock'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { fontWeight, radii, surfaces, tabularNums, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { lockMessages as messages } from './messages.ts'

const ICONS = { ok: CircleCheck, accent: Lock, warn: TriangleAlert }

export function LockBlock({ tone, children }: { tone: keyof typeof ICONS; children: string }) {
  const Icon = ICONS[tone]
  return (
    <p
      role="status"
      data-testid="mlx-memory-lock-block"
      data-tone={tone}
      className={cn('flex gap-2.5 px-3 py-2.5', surfaces.inset, radii.control, typeScale.body, fontWeight.medium)}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', toneText[tone])} />
      <span className="min-w-0 wrap-anywhere">{children}</span>
    </p>
  )
}

/**
 * Shows how many seconds are left, and counts them down until the next status arrives. Use `seconds` as the `key`, so
 * that each new status restarts the countdown.
 */
export function LockCountdown({ seconds }: { seconds: number }) {
  const { formatMessage, formatNumber } = useIntl()
  const [left, setLeft] = useState(Math.max(0, Math.ceil(seconds)))
  useEffect(() => {
    if (left === 0) return
    const timer = setTimeout(() => setLeft(left - 1), 1000)
    return () => clearTimeout(timer)
  }, [left])
  return (
    <p data-testid="mlx-memory-lock-countdown" className={cn(typeScale.bodyMuted, tabularNums)}>
      {formatMessage(messages.held, { seconds: formatNumber(left) })}
    </p>
  )
}
