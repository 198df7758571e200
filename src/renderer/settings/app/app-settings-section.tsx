import { useIntl } from 'react-intl'
import { MemoryFreeSettings } from '../../engine-local/memory/settings/memory-free-settings.tsx'
import { Place } from '../../foundation/places/place.tsx'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { toursCard } from '../places.ts'
import { EngineGlanceSettings } from './engine-glance-settings.tsx'
import { GeneralCard } from './general-card.tsx'
import { HelpCard } from './help-card.tsx'
import { LanguageCard } from './language-card.tsx'
import { settingsMessages as messages } from './messages.ts'
import { MlxRestoreSettings } from './mlx-restore-settings.tsx'
import { TelemetrySettings } from './telemetry-settings.tsx'
import { ThemeModeButtons } from './theme-mode-buttons.tsx'
import { UpdatesCard, VersionCard } from './version-cards.tsx'

export function AppSettingsSection({ scrollToSection }: { scrollToSection?: string }) {
  const { formatMessage } = useIntl()
  const fixedVersion = window.appConfig.get('MARLO_VERSION')
  return (
    <>
      <GeneralCard />
      <EngineGlanceSettings />
      <MlxRestoreSettings />
      <MemoryFreeSettings />
      <SettingsCard
        data-tour="settings-app-theme"
        title={formatMessage(messages.themeTitle)}
        description={formatMessage(messages.themeDescription)}
      >
        <SettingsBlock>
          <ThemeModeButtons hideTitle horizontal />
        </SettingsBlock>
      </SettingsCard>
      <LanguageCard />
      <TelemetrySettings />
      <Place of={toursCard} />
      <HelpCard />
      {fixedVersion ? <VersionCard version={fixedVersion} /> : <UpdatesCard isWanted={scrollToSection === 'update'} />}
    </>
  )
}
