import { useIntl } from 'react-intl'
import { AlertBox } from '../../foundation/kit/alert-box.tsx'
import type { imageGenSettingsMessages, voiceGenSettingsMessages } from './messages.ts'

/**
 * The messages of the tab for images or of the tab for speech. Those that both tabs need have the same names, so that
 * shared components can use them.
 */
export type TabMessages = typeof imageGenSettingsMessages | typeof voiceGenSettingsMessages

interface TabAlertsProps {
  messages: TabMessages
  configError?: string
  saveError?: string
}

export function MediaTabAlerts({ messages, configError, saveError }: TabAlertsProps) {
  const { formatMessage } = useIntl()
  return (
    <>
      {configError && <AlertBox tone="warn">{formatMessage(messages.configError, { error: configError })}</AlertBox>}
      {saveError !== undefined && <AlertBox>{formatMessage(messages.saveFailed, { error: saveError })}</AlertBox>}
    </>
  )
}
