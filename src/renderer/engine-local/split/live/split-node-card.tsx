import { type IntlShape, useIntl } from 'react-intl'
import { isNumber } from '../../../../shared/checks.ts'
import { dotted } from '../../../../shared/dotted.ts'
import { isTransitionalSplitState, phaseOfStartWord } from '../../../../shared/engine-status/engine-phase.ts'
import { redactRelayTokens } from '../../../../shared/engine-status/redact-relay-tokens.ts'
import { nodeLayerSpan, nodeLoadProgress, splitBackendLabel } from '../../../../shared/engine-status/split-status.ts'
import { binaryGB, oneDecimal } from '../../../../shared/figures/memory.ts'
import type { SplitNodeStatus } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { engineStateLabel } from '../../../serving/stage/stage-texts.ts'
import { MeterBar } from '../../meter-bar.tsx'
import { liveMessages as messages, nodeMessages } from '../messages.ts'
import { BigFigure, budgetTone, chipRow, monoNote, NodeName, Note, nodeCard, PressureChip } from '../split-parts.tsx'
import { layerSpanText, NONE } from '../split-texts.ts'

const meter = 'flex flex-col gap-1.5'

function stateText(intl: IntlShape, startWord: string, state: string): string {
  if (startWord === 'makingRoom') return intl.formatMessage(messages.nodeMakingRoom)
  return startWord === 'warming' ? intl.formatMessage(messages.nodeWarming) : engineStateLabel(intl, state)
}

function MemoryFigures({ node }: { node: SplitNodeStatus }) {
  const { formatMessage } = useIntl()
  const { activeMemoryGb: active, plannedMemoryGb: planned, availableMemoryGb: available, totalMemoryGb: total } = node
  const figures = [
    isNumber(active) && formatMessage(messages.active, { gb: oneDecimal(active) }),
    isNumber(planned) && formatMessage(messages.planned, { gb: oneDecimal(planned) }),
    isNumber(available) &&
      isNumber(total) &&
      formatMessage(nodeMessages.available, { available: oneDecimal(available), total: oneDecimal(total) }),
  ].filter((figure) => figure !== false)
  return (
    <Note className="flex flex-wrap gap-x-3 gap-y-0.5 empty:hidden">
      {figures.map((figure) => (
        <span key={figure}>{figure}</span>
      ))}
    </Note>
  )
}

function capsText({ formatMessage }: IntlShape, node: SplitNodeStatus): string {
  const { memoryLimitGb: memory, wiredLimitGb: wired, cacheLimitGb: cache } = node
  if (![memory, wired, cache].some(isNumber)) return formatMessage(messages.limitsNone)
  const cap = (gb: number | null | undefined) => (isNumber(gb) ? oneDecimal(gb) : NONE)
  return formatMessage(messages.limits, { memory: cap(memory), wired: cap(wired), cache: cap(cache) })
}

function WeightLoading({ node }: { node: SplitNodeStatus }) {
  const { formatMessage } = useIntl()
  const load = nodeLoadProgress(node)
  if (!load) return null
  return (
    <div data-testid="mlx-dist-node-load" className={meter}>
      <Note>{formatMessage(messages.loadBytes, { done: binaryGB(load.done), total: binaryGB(load.total) })}</Note>
      <MeterBar fraction={load.done / load.total} phase="loading" label={formatMessage(messages.loadBar)} />
    </div>
  )
}

function PeakMemory({ peak, budget }: { peak: number | null | undefined; budget: number | null }) {
  const { formatMessage } = useIntl()
  if (!isNumber(peak)) return <Note>{formatMessage(messages.noPeak)}</Note>
  return (
    <>
      <Note>
        <BigFigure data-testid="mlx-dist-node-peak" className={cn('mr-0.5', peak > (budget ?? peak) && toneText.err)}>
          {oneDecimal(peak)}
        </BigFigure>{' '}
        <span data-testid="mlx-dist-node-budget">
          {budget === null
            ? formatMessage(messages.peakNoBudget)
            : formatMessage(messages.peakOf, { budget: oneDecimal(budget) })}
        </span>
      </Note>
      {!!budget && (
        <MeterBar fraction={peak / budget} tone={budgetTone(peak / budget)} label={formatMessage(messages.peakBar)} />
      )}
    </>
  )
}

function KvCache({ node: { kvReservedGb: reserved, kvBudgetGb: budget } }: { node: SplitNodeStatus }) {
  const { formatMessage } = useIntl()
  if (!isNumber(reserved) || !budget) return null
  return (
    <div data-testid="mlx-dist-node-kv" className={meter}>
      <Note>{formatMessage(messages.kv, { reserved: oneDecimal(reserved), budget: oneDecimal(budget) })}</Note>
      <MeterBar
        fraction={reserved / budget}
        tone={budgetTone(reserved / budget)}
        label={formatMessage(messages.kvBar)}
      />
    </div>
  )
}

/** Shows one rank, which is one Mac's part of a split. Only for a split that is running or has failed. */
export function SplitNodeCard({
  node,
  budgetGb,
  startWord,
}: {
  node: SplitNodeStatus
  budgetGb: number | null
  startWord: string
}) {
  const intl = useIntl()
  const { formatMessage } = intl
  const { name, state, rank, pid, link } = node
  const phase = phaseOfStartWord(startWord)
  const role = formatMessage(node.role === 'coordinator' ? messages.roleCoordinator : messages.roleWorker)
  return (
    <div data-testid="mlx-dist-node" data-node={name} data-state={state} data-phase={phase} className={nodeCard}>
      <div className="flex flex-col gap-1.5">
        <div className={chipRow}>
          <StatusDot phase={phase} live={isTransitionalSplitState(state) || state === 'loading'} label={state} />
          <NodeName>{name}</NodeName>
          <Chip phase={phase}>{stateText(intl, startWord, state)}</Chip>
          <Chip>{dotted(role, formatMessage(nodeMessages.rank, { rank }))}</Chip>
        </div>
        <div className={cn(chipRow, 'justify-between')}>
          <p data-testid="mlx-dist-node-layers" className={typeScale.bodyMuted}>
            {layerSpanText(intl, nodeLayerSpan(node))}
          </p>
          {isNumber(pid) && <span className={monoNote}>{formatMessage(messages.pid, { pid: String(pid) })}</span>}
        </div>
      </div>
      {state === 'loading' && startWord !== 'makingRoom' && <WeightLoading node={node} />}
      {node.memoryError && (
        <Note tone="err">{formatMessage(messages.memoryUnread, { error: redactRelayTokens(node.memoryError) })}</Note>
      )}
      <div className={meter}>
        <PeakMemory peak={node.peakMemoryGb} budget={budgetGb} />
        <MemoryFigures node={node} />
      </div>
      <KvCache node={node} />
      <div className="mt-auto flex flex-col gap-1.5 border-t border-qv-border pt-3">
        <div className={chipRow}>
          <PressureChip pressure={node.pressure} />
          <Note>{capsText(intl, node)}</Note>
        </div>
        <p data-testid="mlx-dist-node-link" className={monoNote}>
          {dotted(
            splitBackendLabel(link.backend),
            link.tbIp,
            link.interface,
            link.speed || formatMessage(nodeMessages.speedUnknown),
          )}
        </p>
      </div>
    </div>
  )
}
