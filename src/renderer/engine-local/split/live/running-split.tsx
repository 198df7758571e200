import { useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { preflightPlanFor, splitNodeStartWord } from '../../../../shared/engine-status/split-status.ts'
import { bytesToGiB } from '../../../../shared/figures/memory.ts'
import type { SplitStatus } from '../../../../shared/protocol/mlx-engine/split.ts'
import { KeyValueList } from '../../../foundation/kit/key-value-list.tsx'
import { panelMessages as messages, nodeMessages } from '../messages.ts'
import { nodeGrid, Zone } from '../split-parts.tsx'
import { NONE } from '../split-texts.ts'
import { SplitNodeCard } from './split-node-card.tsx'

export function SplitNodes({ status }: { status: SplitStatus }) {
  const { formatMessage } = useIntl()
  return (
    <Zone title={formatMessage(nodeMessages.nodes)}>
      <div className={nodeGrid}>
        {status.nodes.map((node) => {
          const plan = preflightPlanFor(status, node.rank)
          return (
            <SplitNodeCard
              key={`${node.rank} ${node.name}`}
              node={node}
              budgetGb={plan && bytesToGiB(plan.budgetBytes)}
              startWord={splitNodeStartWord(status, node)}
            />
          )
        })}
      </div>
    </Zone>
  )
}

const unknown = <span className="text-qv-ink-3">{NONE}</span>

export function SplitFacts({ status: { modelId, baseUrl, contextLimit, runner, restarts } }: { status: SplitStatus }) {
  const { formatMessage, formatNumber } = useIntl()
  return (
    <KeyValueList
      dense
      aria-label={formatMessage(messages.title)}
      items={[
        { key: 'model', label: formatMessage(messages.factModel), value: modelId || unknown, mono: true },
        { key: 'baseUrl', label: formatMessage(messages.factBaseUrl), value: baseUrl || unknown, mono: true },
        {
          key: 'contextLimit',
          label: formatMessage(messages.factContextLimit),
          value: isNumber(contextLimit) ? formatNumber(contextLimit) : unknown,
        },
        { key: 'runner', label: formatMessage(messages.factRunner), value: runner || unknown, mono: true },
        {
          key: 'restarts',
          label: formatMessage(messages.factRestarts),
          value: <span data-testid="mlx-dist-restarts">{restarts}</span>,
          tone: restarts > 0 ? 'warn' : undefined,
        },
      ]}
    />
  )
}
