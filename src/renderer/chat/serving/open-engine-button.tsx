import { useIntl } from 'react-intl'
import { useNavigate } from 'react-router'
import { Button } from '../../foundation/kit/button.tsx'
import { ENGINE_TAB_ROUTE } from '../../foundation/navigation/page-paths.ts'
import { readinessMessages as messages } from './banner/messages.ts'

export function OpenEngineButton() {
  const { formatMessage } = useIntl()
  const navigate = useNavigate()
  return (
    <Button size="sm" data-testid="composer-readiness-open-engine" onClick={() => void navigate(ENGINE_TAB_ROUTE)}>
      {formatMessage(messages.openEngine)}
    </Button>
  )
}
