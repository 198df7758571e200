import { useIntl } from 'react-intl'
import { redactRelayTokens } from '../../../shared/engine-status/redact-relay-tokens.ts'
import { splitBackendLabel } from '../../../shared/engine-status/split-status.ts'
import { joinWithDots } from '../../../shared/join-with-dots.ts'
import type { SplitOwner } from '../../../shared/protocol/mlx-engine/split.ts'
import { StatusRow } from '../../foundation/kit/status-row.tsx'
import { ownerMessages as messages } from './messages.ts'
import { SmallNote } from './split-parts.tsx'
import { UNKNOWN_VALUE } from './split-texts.ts'

export function ForeignSplitNotice({ owner }: { owner: SplitOwner }) {
  const { formatMessage } = useIntl()
  const isAnswering = owner.state === 'answering'
  const run = formatMessage(messages.run, {
    model: owner.servedModelId || owner.modelId || UNKNOWN_VALUE,
    nodes: joinWithDots(...(owner.nodeNames ?? [])) || UNKNOWN_VALUE,
    backend: splitBackendLabel(owner.backend) ?? UNKNOWN_VALUE,
    state: formatMessage(isAnswering ? messages.answering : messages.notAnswering),
  })
  return (
    <div data-testid="mlx-dist-other-marlo" data-state={owner.state} className="flex flex-col gap-1.5">
      <StatusRow
        tone={isAnswering ? 'accent' : 'warn'}
        label={formatMessage(messages.label)}
        text={owner.detail ? `${run} — ${redactRelayTokens(owner.detail)}` : run}
      />
      <SmallNote>{formatMessage(messages.readOnly, { pid: String(owner.pid ?? UNKNOWN_VALUE) })}</SmallNote>
    </div>
  )
}
