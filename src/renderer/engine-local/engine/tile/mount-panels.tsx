import { useIntl } from 'react-intl'
import { formatGiB } from '../../../../shared/figures/memory.ts'
import { fontWeight, tabularNums, toneText } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { useUnsupportedReason } from '../../../serving/abilities/engine-abilities.ts'
import type { EngineLoad } from '../../../serving/stage/engine-load.ts'
import { formatOneDecimal, loadPhaseLabel } from '../../../serving/stage/stage-texts.ts'
import { tileMessages as messages } from './messages.ts'
import type { MountCost, MountFill } from './mount-figures.ts'
import { IndeterminateStrip, LargeFigure, LoadProgressBar, ProgressStrip } from './tile-parts.tsx'

const PANEL = 'flex flex-col gap-2'

function MountLoadPanel({ load: { phase, preparing, residentBytes, weightsBytes } }: { load: EngineLoad }) {
  const intl = useIntl()
  const isPreparing = phase === 'starting' && !!preparing
  const word = isPreparing ? intl.formatMessage(messages.preparingEngine) : loadPhaseLabel(intl, phase)
  const progress =
    (phase === 'loading' || phase === 'warming') && residentBytes !== null && weightsBytes > 0
      ? { done: Math.min(residentBytes, weightsBytes), total: weightsBytes }
      : null
  return (
    <div data-testid="mlx-mount-load" data-load-phase={phase} data-measured={progress !== null} className={PANEL}>
      <LargeFigure value={formatGiB(weightsBytes)} unit={intl.formatMessage(messages.weightsGb)} />
      <p className={fontWeight.medium}>{word}</p>
      {isPreparing && (
        <p data-testid="mlx-mount-preparing" className="text-qv-meta wrap-anywhere">
          {preparing}
        </p>
      )}
      <LoadProgressBar progress={progress} name={word} />
    </div>
  )
}

/**
 * Shows the progress of a mount. If the engine doesn't report it, the progress is estimated from the memory claimed so
 * far.
 */
export function MountProgressPanel({ mount, load }: { mount: MountFill | null; load: EngineLoad | null }) {
  const intl = useIntl()
  if (load) return <MountLoadPanel load={load} />
  const loading = loadPhaseLabel(intl, 'loading')
  if (!mount)
    return (
      <div className={PANEL}>
        <p className={fontWeight.medium}>{loading}</p>
        <IndeterminateStrip name={loading} />
      </div>
    )
  const gb = formatOneDecimal(intl, mount.modelGb)
  return (
    <div data-testid="mlx-mount-fill" data-measured={mount.fraction !== null} className={PANEL}>
      {mount.fraction === null ? (
        <>
          <LargeFigure value={`${gb} GB`} />
          <IndeterminateStrip name={loading} />
          <p className="text-qv-meta">{loading}</p>
        </>
      ) : (
        <>
          <LargeFigure
            value={formatOneDecimal(intl, mount.claimedGb)}
            unit={intl.formatMessage(messages.ofGb, { gb })}
          />
          <ProgressStrip fraction={mount.fraction} name={intl.formatMessage(messages.claimedBar)} />
          <p className="text-qv-meta">{intl.formatMessage(messages.claimed)}</p>
        </>
      )}
    </div>
  )
}

const VERDICT_COLOURS = { fits: toneText.ok, tight: toneText.warn, 'no-fit': toneText.err }

export function MountCostPanel({ cost }: { cost: MountCost | null }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const inability = useUnsupportedReason('localModels')
  if (!cost) return inability ? null : <p>{formatMessage(messages.pickModel)}</p>
  const { verdict, modelGb, freeGb, reserveGb, spareGb } = cost
  const gb = (value: number) => formatOneDecimal(intl, value)
  const verdictText = {
    fits: formatMessage(messages.fits, { spare: gb(spareGb) }),
    tight: formatMessage(messages.fitsTight, { spare: gb(spareGb), reserve: gb(reserveGb) }),
    'no-fit': formatMessage(messages.needsMore, { gb: gb(-spareGb) }),
  }[verdict]
  return (
    <div data-testid="mlx-mount-cost" data-verdict={verdict} className={PANEL}>
      <LargeFigure value={gb(modelGb)} unit={formatMessage(messages.gbToMount)} />
      <div className={VERDICT_COLOURS[verdict]}>
        <ProgressStrip fraction={freeGb > 0 ? modelGb / freeGb : 1} name={formatMessage(messages.costBar)} />
      </div>
      <p className={cn('flex flex-wrap justify-between gap-x-3 gap-y-1 text-qv-meta', tabularNums)}>
        <span className={cn(fontWeight.semibold, VERDICT_COLOURS[verdict])}>{verdictText}</span>{' '}
        <span>{formatMessage(messages.available, { gb: gb(freeGb) })}</span>
      </p>
    </div>
  )
}
