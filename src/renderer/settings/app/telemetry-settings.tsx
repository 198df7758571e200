import { useState } from 'react'
import { useIntl } from 'react-intl'
import { toastError } from '../../foundation/toast/toast.ts'
import { PrivacyDetailsModal } from '../../providers/telemetry/privacy-details-modal.tsx'
import { TELEMETRY_ENABLED } from '../../providers/telemetry/telemetry-consent-prompt.tsx'
import { useConfigSource } from '../cards/setting-sources.ts'
import { SettingsCard } from '../cards/settings-card.tsx'
import { SwitchRow } from '../cards/settings-row.tsx'
import { useWriteThenShow } from '../cards/use-setting.ts'
import { InlineButton } from './inline-button.tsx'
import { telemetrySettingsMessages as messages } from './messages.ts'

export function TelemetrySettings() {
  const { formatMessage } = useIntl()
  const [areDetailsOpen, setDetailsOpen] = useState(false)
  const tell = (what: 'loadError' | 'updateError') => (error: unknown) => {
    const stack = (error instanceof Error && error.stack) || ''
    toastError(formatMessage(messages.configErrorTitle), formatMessage(messages[what]), stack)
    throw error
  }
  const source = useConfigSource(TELEMETRY_ENABLED, Boolean)
  const { value, isRead, failure, change, readAgain } = useWriteThenShow<boolean>(
    {
      ...source,
      read: () => source.read().catch(tell('loadError')),
      write: (isOn) => source.write(isOn).catch(tell('updateError')),
    },
    formatMessage(messages.toggleLabel),
  )
  return (
    <SettingsCard title={formatMessage(messages.title)} description={formatMessage(messages.description)}>
      <SwitchRow
        title={formatMessage(messages.toggleLabel)}
        description={
          <>
            {formatMessage(messages.toggleDescription)}{' '}
            <InlineButton onClick={() => setDetailsOpen(true)}>{formatMessage(messages.learnMore)}</InlineButton>
          </>
        }
        checked={value}
        disabled={!isRead && !failure}
        failure={failure}
        onChange={change}
      />
      <PrivacyDetailsModal
        isOpen={areDetailsOpen}
        onClose={() => {
          setDetailsOpen(false)
          void readAgain()
        }}
      />
    </SettingsCard>
  )
}
