import { useIntl } from 'react-intl'
import { dotted } from '../../../shared/dotted.ts'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { splitBackendLabel } from '../../../shared/engine-status/split-status.ts'
import type { SplitOwner } from '../../../shared/protocol/mlx-engine/split.ts'
import { StatusRow } from '../../foundation/kit/status-row.tsx'
import { ownerMessages as messages } from './messages.ts'
import { Note } from './split-parts.tsx'
import { NONE } from './split-texts.ts'

export function ForeignSplitNotice({ owner }: { owner: SplitOwner }) {
  const { formatMessage } = useIntl()
  const isAnswering = owner.state === 'answering'
  const run = formatMessage(messages.run, {
    model: owner.servedModelId || owner.modelId || NONE,
    nodes: dotted(...(owner.nodeNames ?? [])) || NONE,
    backend: splitBackendLabel(owner.backend) ?? NONE,
    state: formatMessage(isAnswering ? messages.answering : messages.notAnswering),
  })
  return (
    <div data-testid="mlx-dist-other-marlo" data-state={owner.state} className="flex flex-col gap-1.5">
      <StatusRow
        tone={isAnswering ? 'accent' : 'warn'}
        label={formatMessage(messages.label)}
        text={owner.detail ? `${run} — ${redactRelayTokens(owner.detail)}` : run}
      />
      <Note>{formatMessage(messages.readOnly, { pid: String(owner.pid ?? NONE) })}</Note>
    </div>
  )
}
