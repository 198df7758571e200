import { useIntl } from 'react-intl'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { permissionRulesModalMessages as messages } from './messages.ts'
import { KeyBadge, PermissionRuleList } from './permission-rule-list.tsx'

export function PermissionRulesModal({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const { formatMessage } = useIntl()
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent className="flex flex-col max-w-2xl">
        <div className="flex gap-3">
          <KeyBadge />
          <DialogHeader className="gap-0.5">
            <DialogTitle>{formatMessage(messages.title)}</DialogTitle>
            <DialogDescription>{formatMessage(messages.description)}</DialogDescription>
          </DialogHeader>
        </div>
        <div className="-mx-6 -mb-6 min-h-0 overflow-y-auto px-6 pb-6">
          <PermissionRuleList heading={formatMessage(messages.extensionRules)} />
        </div>
      </DialogContent>
    </Dialog>
  )
}
