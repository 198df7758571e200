import Bug from 'lucide-react/icons/bug'
import Compass from 'lucide-react/icons/compass'
import Lightbulb from 'lucide-react/icons/lightbulb'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { MAKER_CONTACT_URL } from '../../../shared/addresses.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { startFirstStepsTour } from '../../foundation/tours/start-tour.ts'
import { SettingsBlock, SettingsCard } from '../cards/settings-card.tsx'
import ReportProblemDialog from '../problem-report/report-problem-dialog.tsx'
import { settingsMessages as messages } from './messages.ts'

export function HelpCard() {
  const { formatMessage } = useIntl()
  const [isReporting, setReporting] = useState(false)
  return (
    <SettingsCard title={formatMessage(messages.helpTitle)} description={formatMessage(messages.helpDescription)}>
      <SettingsBlock className="flex flex-wrap gap-2">
        <Button data-testid="settings-show-tour" icon={<Compass />} onClick={startFirstStepsTour}>
          {formatMessage(messages.helpShowTour)}
        </Button>
        <Button icon={<Bug />} onClick={() => setReporting(true)}>
          {formatMessage(messages.helpReportBug)}
        </Button>
        <Button icon={<Lightbulb />} onClick={() => window.open(MAKER_CONTACT_URL, '_blank')}>
          {formatMessage(messages.helpRequestFeature)}
        </Button>
      </SettingsBlock>
      {isReporting && <ReportProblemDialog isOpen onClose={() => setReporting(false)} />}
    </SettingsCard>
  )
}
