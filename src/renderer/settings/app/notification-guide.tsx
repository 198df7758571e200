import Settings from 'lucide-react/icons/settings'
import { useIntl } from 'react-intl'
import { Button } from '../../foundation/kit/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../foundation/kit/dialog.tsx'
import { settingsMessages as messages } from './messages.ts'

const STEPS = [1, 2, 3, 4] as const

export function NotificationGuide({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const { formatMessage } = useIntl()
  const { platform } = window.desktopBridge
  const system = platform === 'darwin' ? 'Mac' : 'Win'
  // Whether the text may name the system. Other desktops need much the same steps as Windows, but the text must not
  // mention Windows there.
  const isNamed = ['darwin', 'win32'].includes(platform)
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent {...(!isNamed && { 'aria-describedby': undefined })}>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Settings aria-hidden className="size-5 shrink-0 text-qv-ink-3" />
            {formatMessage(messages.notificationsModalTitle)}
          </DialogTitle>
          {isNamed && (
            <DialogDescription>{formatMessage(messages[`notificationsModal${system}Instructions`])}</DialogDescription>
          )}
        </DialogHeader>
        <ol className="list-decimal space-y-2 pl-5 marker:text-qv-ink-3">
          {STEPS.map((step) => (
            <li key={step}>{formatMessage(messages[`notificationsModal${system}Step${step}`])}</li>
          ))}
        </ol>
        <DialogFooter>
          <Button onClick={onClose}>{formatMessage(messages.close)}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
