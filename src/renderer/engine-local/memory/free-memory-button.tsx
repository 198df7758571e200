import MemoryStick from 'lucide-react/icons/memory-stick'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useIsLocalEdition } from '../../engine/edition/use-edition.ts'
import { Button, type ButtonProps } from '../../foundation/kit/button.tsx'
import { noteMemoryChange } from '../../serving/placement/memory-changes.ts'
import { FreeMemoryDialog, type FreeMemoryTarget } from './free-memory-dialog.tsx'
import { freeMemoryEntryMessages as messages } from './messages.ts'
import { useMemoryFreeEnabled } from './use-memory-free-enabled.ts'

export function FreeMemoryButton({
  variant = 'secondary',
  testId = 'free-memory-open',
  ...target
}: FreeMemoryTarget & { variant?: ButtonProps['variant']; testId?: string }) {
  const { formatMessage } = useIntl()
  const isLocal = useIsLocalEdition()
  const isEnabled = useMemoryFreeEnabled()
  const [isOpen, setOpen] = useState(false)
  if (!isLocal || !isEnabled) return null
  // Not before the dialog closes: a new plan may take this button away, and the dialog with it.
  const close = () => {
    setOpen(false)
    noteMemoryChange()
  }
  return (
    <>
      <Button size="sm" variant={variant} data-testid={testId} icon={<MemoryStick />} onClick={() => setOpen(true)}>
        {formatMessage(messages.open)}
      </Button>
      {isOpen && <FreeMemoryDialog {...target} onClose={close} />}
    </>
  )
}
