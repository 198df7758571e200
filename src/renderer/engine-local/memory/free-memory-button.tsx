import MemoryStick from 'lucide-react/icons/memory-stick'
import { useIntl } from 'react-intl'
import { useIsLocalEdition } from '../../engine-client/edition/use-edition.ts'
import { Button, type ButtonProps } from '../../foundation/kit/button.tsx'
import { useOpenMacDialog } from '../../serving/macs/mac-dialogs.tsx'
import { FreeMemoryDialog } from './free-memory-dialog.tsx'
import { freeMemoryEntryMessages as messages } from './messages.ts'
import { useMemoryFreeEnabled } from './use-memory-free-enabled.ts'
import type { FreeMemoryTarget } from './use-memory-holders.ts'

export function FreeMemoryButton({
  variant = 'secondary',
  testId = 'free-memory-open',
  ...target
}: FreeMemoryTarget & { variant?: ButtonProps['variant']; testId?: string }) {
  const { formatMessage } = useIntl()
  const isLocal = useIsLocalEdition()
  const isEnabled = useMemoryFreeEnabled()
  const openDialog = useOpenMacDialog()
  if (!isLocal || !isEnabled) return null
  return (
    <Button
      size="sm"
      variant={variant}
      data-testid={testId}
      icon={<MemoryStick />}
      onClick={() => openDialog((close) => <FreeMemoryDialog {...target} onClose={close} />)}
    >
      {formatMessage(messages.open)}
    </Button>
  )
}
