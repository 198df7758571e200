import { useIntl } from 'react-intl'
import { BackButton } from '../../foundation/kit/back-button.tsx'
import { PageHeader } from '../../foundation/kit/page-header.tsx'
import { PageLayout } from '../../foundation/kit/page-layout.tsx'
import { ScrollArea } from '../../foundation/kit/scroll-area.tsx'
import { permissionSettingMessages as messages } from './messages.ts'
import { KeyBadge, PermissionRuleList } from './permission-rule-list.tsx'

export function PermissionRulesView({ onClose }: { onClose: () => void }) {
  const { formatMessage } = useIntl()
  return (
    <PageLayout className="animate-qv-fade-in">
      <ScrollArea className="min-h-0 flex-1">
        <div className="box-content flex max-w-4xl flex-col gap-4 px-qv-page pt-4 pb-10">
          <div data-clear-of-chrome="true">
            <BackButton onClick={onClose} />
          </div>
          <div className="flex gap-4">
            <KeyBadge />
            <PageHeader
              className="min-w-0 flex-1"
              title={formatMessage(messages.permissionRules)}
              subtitle={formatMessage(messages.permissionRulesDescription)}
            />
          </div>
          <PermissionRuleList heading={formatMessage(messages.extensionRules)} />
        </div>
      </ScrollArea>
    </PageLayout>
  )
}
