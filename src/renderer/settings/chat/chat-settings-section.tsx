import { useIntl } from 'react-intl'
import { SettingsCard } from '../cards/settings-card.tsx'
import { DictationSettings } from '../dictation/dictation-settings.tsx'
import { MarlohintsSection } from './hints/marlohints-section.tsx'
import { MemoryProposalSettings } from './memory-proposal-settings.tsx'
import { chatSettingsMessages as messages } from './messages.ts'
import { DefaultModeSettings } from './mode/default-mode-settings.tsx'
import { ReplyChecksSettings } from './reply-checks-settings.tsx'
import { ResponseStylesSection } from './response-styles-section.tsx'
import { SecuritySettings } from './security/security-settings.tsx'
import { SpellcheckToggle } from './spellcheck-toggle.tsx'

export function ChatSettingsSection() {
  const { formatMessage } = useIntl()
  return (
    <>
      <SettingsCard
        data-tour="settings-chat-mode"
        title={formatMessage(messages.modeTitle)}
        description={formatMessage(messages.modeDescription)}
      >
        <DefaultModeSettings />
      </SettingsCard>
      <SettingsCard data-tour="settings-chat-hints">
        <MarlohintsSection />
      </SettingsCard>
      <SettingsCard data-tour="settings-chat-memories">
        <MemoryProposalSettings />
      </SettingsCard>
      <SettingsCard data-tour="settings-chat-checks">
        <ReplyChecksSettings />
      </SettingsCard>
      <SettingsCard>
        <DictationSettings />
        <SpellcheckToggle />
      </SettingsCard>
      <SettingsCard
        title={formatMessage(messages.responseStylesTitle)}
        description={formatMessage(messages.responseStylesDescription)}
      >
        <ResponseStylesSection />
      </SettingsCard>
      <SettingsCard>
        <SecuritySettings />
      </SettingsCard>
    </>
  )
}
