import Ban from 'lucide-react/icons/ban'
import { useIntl } from 'react-intl'
import { Spinner } from '../../foundation/kit/spinner.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import { eligibilityReasonText } from './eligibility-reason-text.ts'
import { buildsMessages as messages } from './messages.ts'
import type { NodeNames } from './role-chain-texts.ts'
import { StrategyFinding } from './strategy-finding.tsx'
import type { Eligibility } from './use-strategies-eligibility.ts'

function eligibilityVerdict(state: Eligibility | undefined) {
  if (state?.kind === 'read') return state.value.eligible ? 'eligible' : 'refused'
  return state?.kind === 'failed' ? 'failed' : 'checking'
}

export function BuildsEligibility({
  state,
  names,
  macs,
}: {
  state: Eligibility | undefined
  names: NodeNames
  macs: readonly Mac[]
}) {
  const intl = useIntl()
  const say = intl.formatMessage
  const verdict = eligibilityVerdict(state)
  const answer = state?.kind === 'read' ? state.value : null
  const lines = answer?.eligible
    ? [say(messages.buildsLmStudioJoin), ...answer.notes]
    : (answer?.reasons ?? []).map((reason) => eligibilityReasonText(intl, reason, names, macs))

  return (
    <div data-testid="strategy-builds" data-builds={verdict} className="flex flex-col gap-1">
      {verdict === 'checking' && (
        <p className={cn('flex gap-2', typeScale.bodyMuted)}>
          <Spinner className="mt-[3px] size-3.5 shrink-0" />
          {say(messages.buildsChecking)}
        </p>
      )}
      {state?.kind === 'failed' && (
        <StrategyFinding tone="err">{say(messages.buildsUnread, { error: state.error })}</StrategyFinding>
      )}
      {verdict === 'eligible' && <StrategyFinding tone="ok">{say(messages.buildsCan)}</StrategyFinding>}
      {verdict === 'refused' && (
        <p className={cn('flex gap-2', typeScale.body)}>
          <Ban aria-hidden className="mt-[3px] size-3.5 shrink-0 text-qv-ink-3" />
          {say(messages.buildsCantUse)}
        </p>
      )}
      {[...new Set(lines)].map((line) => (
        <p key={line} className="pl-5.5 text-qv-meta text-qv-ink-2 wrap-anywhere">
          {line}
        </p>
      ))}
    </div>
  )
}
