import ExternalLink from 'lucide-react/icons/external-link'
import Zap from 'lucide-react/icons/zap'
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { NRVQX_REPOSITORY_URL } from '../../../shared/addresses.ts'
import { FRAME_LEGAL_DOCUMENTS } from '../../../shared/legal-documents.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { focusRing, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import { LicenceDocuments } from './licence-documents.tsx'
import { licencesSectionMessages as messages } from './messages.ts'

const openRepositoryPage = () => window.desktopBridge.openExternal(NRVQX_REPOSITORY_URL)

export default function LicencesSection() {
  const { formatMessage } = useIntl()
  const [productName, setProductName] = useState<string>()
  useEffect(() => {
    window.desktopBridge.legalProductName().then(setProductName, console.error)
  }, [])

  const frameButton = (file: string, label: string) => (
    <Button
      size="sm"
      wrap
      data-testid={`licences-open-${file.split('/').at(-1)}`}
      icon={<ExternalLink />}
      onClick={async () => {
        const reason = await window.desktopBridge.openLegalDocument(file)
        if (reason) throw new Error(formatMessage(messages.openFailed, { file, reason }))
      }}
    >
      {label}
    </Button>
  )
  const [frameLicence, browserLicences] = FRAME_LEGAL_DOCUMENTS

  return (
    <div data-testid="licences-section" className="flex flex-col gap-4">
      <SettingsCard>
        <SettingsBlock className="flex flex-wrap items-center gap-x-4 gap-y-3 py-4">
          <Button variant="primary" data-testid="licences-nrvqx" icon={<Zap />} onClick={openRepositoryPage}>
            {formatMessage(messages.poweredBy)}
          </Button>
          <div className="min-w-0 flex-1 basis-64 wrap-anywhere">
            <a
              href={NRVQX_REPOSITORY_URL}
              className={cn('rounded text-qv-body text-qv-accent-text underline underline-offset-2', focusRing)}
              onClick={(event) => {
                event.preventDefault()
                openRepositoryPage().catch(console.error)
              }}
            >
              {NRVQX_REPOSITORY_URL}
            </a>
            <p className={typeScale.meta}>{formatMessage(messages.nrvqxCredit)}</p>
          </div>
        </SettingsBlock>
        {productName && (
          <SettingsBlock data-testid="licences-origin" className={typeScale.bodyMuted}>
            {formatMessage(messages.origin, { productName })}
          </SettingsBlock>
        )}
      </SettingsCard>
      <LicenceDocuments />
      <SettingsCard title={formatMessage(messages.frameTitle)} description={formatMessage(messages.frameBody)}>
        <SettingsBlock className="flex flex-wrap gap-2">
          {frameButton(frameLicence, formatMessage(messages.frameLicence))}
          {frameButton(browserLicences, formatMessage(messages.browserLicences))}
        </SettingsBlock>
      </SettingsCard>
    </div>
  )
}
