import { useIntl } from 'react-intl'
import { peerDisplayName } from '../../../../shared/engine-status/mac-names.ts'
import { fontWeight, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { viewMessages as messages } from '../messages.ts'
import type { EngineFacts } from '../use-engine-facts.ts'

export function ServedModel({ facts, isSplitUnread }: { facts: EngineFacts; isSplitUnread: boolean }) {
  const { formatMessage } = useIntl()
  const { status, route, activeSplit, liveModel } = facts
  const { error } = facts.splitRead
  // If the engine's status couldn't be read because of the same error, a notice above already shows it.
  const isTold = !!error && error === facts.statusError

  function label() {
    if (activeSplit) return formatMessage(messages.servingDistributed)
    if (route) return formatMessage(messages.servingRemote, { peer: peerDisplayName(route) })
    const isHere = status?.state === 'running' || status?.state === 'mounting'
    return formatMessage(isHere ? messages.servingNow : messages.servedModel)
  }

  return (
    <div className="flex flex-col gap-0.5 wrap-anywhere">
      <p className={typeScale.meta}>{label()}</p>
      {liveModel ? (
        <p className={cn('font-mono', typeScale.h1, fontWeight.semibold)}>{liveModel}</p>
      ) : isSplitUnread && !isTold ? (
        <p data-testid="mlx-split-unread" className={cn('py-0.5', typeScale.bodyMuted, error && toneText.err)}>
          {error ? formatMessage(messages.splitUnreadFailed, { error }) : formatMessage(messages.splitUnreadPending)}
        </p>
      ) : (
        <p className="text-qv-h1 text-qv-ink-3">{status && !isSplitUnread ? formatMessage(messages.noModel) : '—'}</p>
      )}
      {status?.probeError && (
        <p className={cn('text-qv-meta', toneText.err)}>
          {formatMessage(messages.probeFailed, { error: status.probeError })}
        </p>
      )}
    </div>
  )
}
