import { type IntlShape, useIntl } from 'react-intl'
import { formatDecimalGB, formatRatioAsPercent } from '../../../../shared/figures/memory.ts'
import type { SplitPreflight } from '../../../../shared/protocol/mlx-engine/split.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'
import { fontWeight, surfaces, tabularNums, toneText, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { layerMessages as messages } from '../messages.ts'
import { chipRowClass, GroupTitle, NodeName, SmallNote } from '../split-parts.tsx'
import { UNKNOWN_VALUE } from '../split-texts.ts'
import { type LayerPlanRow, type LayerPlanView, pipelineLayerPlan } from './pipeline-layer-plan.ts'
import type { PlanAtAction } from './report-actions.ts'

function reserveSourceText({ formatMessage }: IntlShape, source: LayerPlanView['source'], model?: string | null) {
  if (source === 'default') return formatMessage(messages.sourceDefault)
  if (source === 'user') return formatMessage(messages.sourceUser)
  if (source !== 'model') return null
  return model ? formatMessage(messages.sourceModel, { model }) : formatMessage(messages.sourceModelUnnamed)
}

function FitsAtNotice({ view, planAt }: { view: LayerPlanView; planAt?: PlanAtAction }) {
  const { formatMessage } = useIntl()
  const { fittingReserveRatio: fitting, reserveRatio } = view
  if (fitting === null)
    return (
      <StatusRow
        tone="err"
        testId="mlx-dist-split-nofit"
        label={formatMessage(messages.noFitLabel)}
        text={formatMessage(messages.noFitText)}
      />
    )
  const pct = formatRatioAsPercent(fitting)
  const current = reserveRatio === null ? UNKNOWN_VALUE : formatRatioAsPercent(reserveRatio)
  return (
    <StatusRow
      tone="warn"
      testId="mlx-dist-split-fits-at"
      label={formatMessage(messages.fitsAtLabel, { pct })}
      text={formatMessage(messages.fitsAtText, { current, pct })}
      action={
        planAt && (
          <Button
            variant="primary"
            size="sm"
            data-testid="mlx-dist-plan-at"
            disabled={planAt.disabled}
            onClick={() => planAt.plan(fitting)}
          >
            {formatMessage(messages.planAt, { pct })}
          </Button>
        )
      }
    />
  )
}

function BytesFigure({ label, bytes }: { label: string; bytes: number | null }) {
  const { formatMessage } = useIntl()
  return (
    <div className="@2xl:text-right">
      <dt className={typeScale.meta}>{label}</dt>
      <dd className={cn(typeScale.body, fontWeight.medium, tabularNums, (bytes ?? 0) < 0 && toneText.err)}>
        {bytes === null ? UNKNOWN_VALUE : formatMessage(messages.gb, { value: formatDecimalGB(bytes) })}
      </dd>
    </div>
  )
}

function LayerSplitRankRow({ row }: { row: LayerPlanRow }) {
  const { formatMessage } = useIntl()
  return (
    <li
      data-testid="mlx-dist-split-row"
      data-node={row.name}
      className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 gap-y-1.5 px-4 py-2.5 @2xl:grid-cols-[minmax(0,3fr)_minmax(0,2fr)_17rem]"
    >
      <div className={chipRowClass}>
        <NodeName>{row.name}</NodeName>
        <Chip>{formatMessage(messages.rank, { rank: row.rank })}</Chip>
      </div>
      <p data-testid="mlx-dist-split-range" className={cn(typeScale.bodyMuted, tabularNums)}>
        {row.range ? formatMessage(messages.range, row.range) : formatMessage(messages.noRange)}
      </p>
      <dl className="col-span-full grid grid-cols-3 gap-2 @2xl:col-span-1">
        <BytesFigure label={formatMessage(messages.weights)} bytes={row.weightsBytes} />
        <BytesFigure label={formatMessage(messages.budget)} bytes={row.budgetBytes} />
        <BytesFigure label={formatMessage(messages.spare)} bytes={row.spareBytes} />
      </dl>
    </li>
  )
}

export function LayerSplitRows({ report, planAt }: { report: SplitPreflight; planAt?: PlanAtAction }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const view = pipelineLayerPlan(report)
  if (!view) return null
  const { layers, reserveRatio, source, refused, reason, rows } = view
  const sourceText = reserveSourceText(intl, source, report.modelType)
  return (
    <section data-testid="mlx-dist-layer-split" data-refused={refused} className="flex flex-col gap-2">
      <div className={chipRowClass}>
        <GroupTitle>{formatMessage(messages.title)}</GroupTitle>
        {layers.length > 0 && (
          <span data-testid="mlx-dist-split-layers" className="flex">
            <Chip tone="accent" fit>
              {formatMessage(messages.layers, { split: layers.join(' / ') })}
            </Chip>
          </span>
        )}
        {reserveRatio !== null && (
          <span data-testid="mlx-dist-split-reserve" className="flex">
            <Chip tone={source === 'user' ? 'secondary' : undefined}>
              {formatMessage(messages.reserve, { pct: formatRatioAsPercent(reserveRatio) })}
            </Chip>
          </span>
        )}
        {sourceText && (
          <SmallNote data-testid="mlx-dist-split-source" data-source={source}>
            {sourceText}
          </SmallNote>
        )}
      </div>
      {refused ? <FitsAtNotice view={view} planAt={planAt} /> : <SmallNote>{formatMessage(messages.margin)}</SmallNote>}
      {reason && <SmallNote data-testid="mlx-dist-split-reason">{reason}</SmallNote>}
      {rows.some(({ range }) => range) && (
        <ul className={cn('divide-y divide-qv-border', surfaces.card)}>
          {rows.map((row) => (
            <LayerSplitRankRow key={`${row.rank} ${row.name}`} row={row} />
          ))}
        </ul>
      )}
    </section>
  )
}
