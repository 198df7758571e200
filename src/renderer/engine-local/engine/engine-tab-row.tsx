import Network from 'lucide-react/icons/network'
import { type IntlShape, useIntl } from 'react-intl'
import { peerDisplayName } from '../../../shared/engine-status/mac-names.ts'
import { engineModeSummary } from '../../../shared/engine-status/split-status.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { Segmented } from '../../foundation/kit/segmented.tsx'
import { tabularNums, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import type { MlxSection } from '../../foundation/navigation/page-paths.ts'
import { countKnownModels } from '../../serving/macs/known-models.ts'
import { useMacs } from '../../serving/macs/use-macs.ts'
import { engineModeLabel, remoteModeLabel } from '../../serving/stage/mode-texts.ts'
import { tabMessages as messages } from './messages.ts'
import { CompactStateBadge } from './tile/compact-state-badge.tsx'
import type { EngineFacts } from './use-engine-facts.ts'

export const formatEngineMode = (intl: IntlShape, { route, split }: EngineFacts) =>
  route ? remoteModeLabel(intl, peerDisplayName(route)) : engineModeLabel(intl, engineModeSummary(split))

export function EngineTabRow({
  tabs,
  tab,
  onChange,
  facts,
}: {
  tabs: readonly MlxSection[]
  tab: MlxSection
  onChange: (tab: MlxSection) => void
  facts: EngineFacts
}) {
  const intl = useIntl()
  const models = useMacs(countKnownModels)
  const modeLabel = formatEngineMode(intl, facts)
  const labelOf = (value: MlxSection) => (
    <>
      {intl.formatMessage(messages[value])}{' '}
      {value === 'models' && models !== null && <span className={cn(typeScale.meta, tabularNums)}>{models}</span>}
    </>
  )
  return (
    <div className="flex flex-wrap-reverse items-center gap-x-6 gap-y-1 border-qv-border border-b">
      <Segmented
        variant="underline"
        data-tour="mlx-tabs"
        aria-label={intl.formatMessage(messages.sections)}
        className="@max-sm:gap-3"
        value={tab}
        onChange={onChange}
        options={tabs.map((value) => ({ value, label: labelOf(value) }))}
      />
      <div className="flex h-8 min-w-0 flex-1 basis-80 items-center gap-2">
        {facts.status && tab !== 'engine' && <CompactStateBadge {...facts.stateInput} />}
        <span data-testid="mlx-mode-chip" className="flex min-w-0">
          <Chip
            tone={facts.activeSplit ? 'accent' : undefined}
            icon={<Network aria-hidden />}
            title={modeLabel}
            className="min-w-0 shrink"
          >
            <span className="truncate">{modeLabel}</span>
          </Chip>
        </span>
        <span className={cn('ml-auto shrink-0 @max-sm:hidden', typeScale.meta)}>
          {intl.formatMessage(messages.poweredBy, { engine: 'Zelto-MLX' })}
        </span>
      </div>
    </div>
  )
}
