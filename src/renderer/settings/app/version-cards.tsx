import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import { keepInView } from '../../foundation/kit/keep-in-view.ts'
import { MascotGlyph } from '../../foundation/kit/mascot.tsx'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { settingsMessages as messages } from './messages.ts'
import { UpdateSection } from './updates/update-section.tsx'

const SCROLL_DELAY_MS = 100

function scrollToCard(card: HTMLElement): () => void {
  let end = () => clearTimeout(timer)
  const timer = setTimeout(() => {
    end = keepInView(card, card.parentElement ?? card, { behavior: 'smooth' })
  }, SCROLL_DELAY_MS)
  return () => end()
}

export function UpdatesCard({ isWanted }: { isWanted: boolean }) {
  const { formatMessage } = useIntl()
  const card = useRef<HTMLElement>(null)
  useEffect(() => (isWanted && card.current ? scrollToCard(card.current) : undefined), [isWanted])
  return (
    <SettingsCard
      ref={card}
      data-tour="settings-app-version"
      title={formatMessage(messages.updatesTitle)}
      description={formatMessage(messages.updatesDescription)}
    >
      <UpdateSection />
    </SettingsCard>
  )
}

/** Shown in copies with a fixed version, which never update themselves. */
export function VersionCard({ version }: { version: string }) {
  const { formatMessage } = useIntl()
  return (
    <SettingsCard data-tour="settings-app-version" title={formatMessage(messages.versionTitle)}>
      <SettingsBlock className="flex items-center gap-3">
        <MascotGlyph className="size-8" />
        <span className="min-w-0 font-mono text-qv-display text-qv-ink wrap-anywhere">{version}</span>
      </SettingsBlock>
    </SettingsCard>
  )
}
