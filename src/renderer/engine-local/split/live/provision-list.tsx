import { useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { redactRelayTokens } from '../../../../shared/engine-status/redact-relay-tokens.ts'
import { oneDecimal } from '../../../../shared/figures/memory.ts'
import type { ProvisionNode, ProvisionRun } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { fontWeight, type Tone } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { labelOf } from '../../../serving/stage/stage-texts.ts'
import { liveMessages as messages, provisionLabels } from '../messages.ts'
import { chipRow, monoNote, NodeName, Note, nodeGrid, Zone } from '../split-parts.tsx'

function provisionTone(state: string): Tone {
  if (state === 'done') return 'ok'
  if (state === 'running') return 'accent'
  return state === 'skipped' ? 'stopped' : 'err'
}

function ProvisionLine({ node }: { node: ProvisionNode }) {
  const intl = useIntl()
  const { state, detail, startedMs, finishedMs } = node
  const lastLine = state === 'running' && node.lines.at(-1)
  return (
    <li data-testid="mlx-dist-provision-node" data-state={state} className="flex min-w-0 flex-col gap-1">
      <div className={chipRow}>
        <Chip tone={provisionTone(state)} icon={state === 'running' && <Spinner />}>
          {labelOf(intl, provisionLabels, state)}
        </Chip>
        <NodeName>{node.name}</NodeName>
        {node.step && <span className={monoNote}>{node.step}</span>}
        {isNumber(finishedMs) && (
          <Note>
            {intl.formatMessage(messages.provisionElapsed, { seconds: oneDecimal((finishedMs - startedMs) / 1000) })}
          </Note>
        )}
      </div>
      <p className={monoNote}>{node.python}</p>
      <Note tone={state === 'failed' && 'err'} className={cn(state === 'failed' && fontWeight.semibold)}>
        {redactRelayTokens(detail)}
      </Note>
      {lastLine && lastLine !== detail && <p className={monoNote}>{redactRelayTokens(lastLine)}</p>}
    </li>
  )
}

export function ProvisionList({
  provision,
  runnerUpdate = false,
}: {
  provision: ProvisionRun
  runnerUpdate?: boolean
}) {
  const { formatMessage } = useIntl()
  return (
    <Zone
      data-testid={runnerUpdate ? 'mlx-dist-runner-update' : 'mlx-dist-provision'}
      data-state={provision.state}
      title={formatMessage(runnerUpdate ? messages.runnerUpdateTitle : messages.provisionTitle)}
    >
      <ul className={cn(nodeGrid, 'gap-y-5')}>
        {provision.nodes.map((node) => (
          <ProvisionLine key={`${node.rank} ${node.python}`} node={node} />
        ))}
      </ul>
    </Zone>
  )
}
