import { useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { findPreflightPlan, splitNodeStartState } from '../../../../shared/engine-status/split-status.ts'
import { bytesToGiB } from '../../../../shared/figures/memory.ts'
import type { SplitStatus } from '../../../../shared/protocol/mlx-engine/split.ts'
import { KeyValueList } from '../../../foundation/kit/key-value-list.tsx'
import { panelMessages as messages, nodeMessages } from '../messages.ts'
import { nodeGridClass, PanelSection } from '../split-parts.tsx'
import { UNKNOWN_VALUE } from '../split-texts.ts'
import { SplitNodeCard } from './split-node-card.tsx'

export function SplitNodes({ status }: { status: SplitStatus }) {
  const { formatMessage } = useIntl()
  return (
    <PanelSection title={formatMessage(nodeMessages.nodes)}>
      <div className={nodeGridClass}>
        {status.nodes.map((node) => {
          const plan = findPreflightPlan(status, node.rank)
          return (
            <SplitNodeCard
              key={`${node.rank} ${node.name}`}
              node={node}
              budgetGb={plan && bytesToGiB(plan.budgetBytes)}
              startWord={splitNodeStartState(status, node)}
            />
          )
        })}
      </div>
    </PanelSection>
  )
}

const unknownValue = <span className="text-qv-ink-3">{UNKNOWN_VALUE}</span>

export function SplitFacts({ status: { modelId, baseUrl, contextLimit, runner, restarts } }: { status: SplitStatus }) {
  const { formatMessage, formatNumber } = useIntl()
  return (
    <KeyValueList
      dense
      aria-label={formatMessage(messages.title)}
      items={[
        { key: 'model', label: formatMessage(messages.factModel), value: modelId || unknownValue, mono: true },
        { key: 'baseUrl', label: formatMessage(messages.factBaseUrl), value: baseUrl || unknownValue, mono: true },
        {
          key: 'contextLimit',
          label: formatMessage(messages.factContextLimit),
          value: isNumber(contextLimit) ? formatNumber(contextLimit) : unknownValue,
        },
        { key: 'runner', label: formatMessage(messages.factRunner), value: runner || unknownValue, mono: true },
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
