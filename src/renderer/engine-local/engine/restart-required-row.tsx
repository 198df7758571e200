import { useIntl } from 'react-intl'
import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import type { MlxEngineStatus } from '../../../shared/protocol/mlx-engine/status.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { StatusRow } from '../../foundation/kit/status-row.tsx'
import { viewMessages as messages } from './messages.ts'

/** Offers a restart while the running engine uses older settings than the saved ones. */
export function RestartRequiredRow({
  status,
  settings,
  engineBusy,
  onRemount,
}: {
  status: MlxEngineStatus | null
  settings: MlxEngineSettings | null
  engineBusy: boolean
  onRemount: () => void
}) {
  const { formatMessage } = useIntl()
  if (!status?.restartRequired) return null
  return (
    <StatusRow
      tone="warn"
      label={formatMessage(messages.restartRequired)}
      text={formatMessage(messages.restartRequiredText)}
      testId="mlx-restart-required"
      action={
        <Button size="sm" disabled={engineBusy || !(status.modelId || settings?.modelId)} onClick={() => onRemount()}>
          {formatMessage(messages.remountAction)}
        </Button>
      }
    />
  )
}
