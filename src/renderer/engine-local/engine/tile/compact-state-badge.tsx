import { useIntl } from 'react-intl'
import { Chip } from '../../../foundation/kit/chip.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { StatusDot } from '../../../foundation/kit/status-dot.tsx'
import { describeEngineState, type EngineStateInput } from './describe-engine-state.ts'

/** Shows the engine's state in one word, on the tabs that don't have the large state tile. */
export function CompactStateBadge(input: EngineStateInput) {
  const { mode, stateKey, phase, wordText } = describeEngineState(useIntl(), { ...input, unreachable: false })
  const isLoading = phase === 'loading'
  return (
    <span
      data-testid="mlx-state-badge"
      data-mode={mode}
      data-state={stateKey}
      data-phase={phase}
      className="flex min-w-0 items-center gap-2"
    >
      <StatusDot phase={phase} live={isLoading} />
      <Chip phase={phase} icon={isLoading && <Spinner />} className="min-w-0 shrink">
        <span className="truncate">{wordText}</span>
      </Chip>
    </span>
  )
}
