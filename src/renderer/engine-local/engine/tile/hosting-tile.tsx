import { useIntl } from 'react-intl'
import { phaseOfHostedRank } from '../../../../shared/engine-status/engine-phase.ts'
import { nodeLoadProgress } from '../../../../shared/engine-status/split-status.ts'
import type { HostedRank } from '../../../../shared/protocol/mlx-engine/status.ts'
import { tileMessages as messages } from './messages.ts'
import { LargeFigure, LoadProgressBar, ModelLine } from './tile-parts.tsx'

/** Shows that this Mac runs part of a model that another Mac has split across several. */
export function HostingTile({ hosting }: { hosting: HostedRank }) {
  const { formatMessage } = useIntl()
  const { rank, size, pid } = hosting
  return (
    <div data-testid="mlx-hosting-tile" className="flex flex-col gap-2">
      <LargeFigure value={formatMessage(messages.hostingRank, { rank, size })} />
      <p className="wrap-anywhere">{formatMessage(messages.hostingFor, { requester: hosting.requesterName })}</p>
      <ModelLine modelId={hosting.modelId} />
      {phaseOfHostedRank(hosting.state) === 'loading' && (
        <LoadProgressBar
          progress={nodeLoadProgress(hosting)}
          name={formatMessage(messages.loadBar, { node: formatMessage(messages.thisMacNode) })}
        />
      )}
      {pid != null && <p className="text-qv-meta">{formatMessage(messages.hostingPid, { pid })}</p>}
      <p className="text-qv-meta">{formatMessage(messages.hostingSingleRefused)}</p>
    </div>
  )
}
