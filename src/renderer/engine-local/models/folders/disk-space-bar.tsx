import HardDrive from 'lucide-react/icons/hard-drive'
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { formatModelSize } from '../../../../shared/figures/sizes.ts'
import { fontWeight, tabularNums, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { MeterBar } from '../../meter-bar.tsx'
import { folderMessages as messages } from './messages.ts'

const TIGHT_BELOW_FRACTION = 0.1

/** Shows the free space on a disk. The filled part of the bar is the free space, not the used space. */
export function DiskSpaceBar({ availableBytes, totalBytes }: { availableBytes: number; totalBytes: number }) {
  const { formatMessage } = useIntl()
  const free = totalBytes > 0 ? Math.max(0, availableBytes) / totalBytes : 0
  const isTight = totalBytes > 0 && free < TIGHT_BELOW_FRACTION
  return (
    <div
      data-testid="mlx-disk-bar"
      data-tight={isTight || undefined}
      className={cn('flex items-center gap-2', typeScale.meta, tabularNums, isTight && toneText.warn)}
    >
      <HardDrive aria-hidden className="size-4 shrink-0" />
      <MeterBar
        fraction={free}
        tone={isTight ? 'warn' : 'accent'}
        label={formatMessage(messages.freeSpace)}
        className="flex-1"
      />
      <span className="shrink-0">
        {formatMessage(messages.spaceLeft, {
          free: availableBytes > 0 ? formatModelSize(availableBytes) : '0 MB',
          total: formatModelSize(totalBytes),
          b: (chunks: ReactNode[]) => (
            <span className={cn(fontWeight.semibold, !isTight && 'text-qv-ink')}>{chunks}</span>
          ),
        })}
      </span>
    </div>
  )
}
