import { errorText } from '../../../shared/error-text.ts'
import { acpRemoveConfig, acpUpsertConfig } from '../../engine/configuration/config.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { choose } from './launch-choices.ts'
import { LIMIT_KEY, NOT_AN_AMOUNT, parseSpendLimit, unreadLimit, useSavedLimit } from './spend-limit.ts'

const TITLE = 'Stop a run at'

/** Saves in progress. Repeatable, because each new amount replaces the previous one. */
const saves = createBegun<unknown>({ isRepeatable: true })
const failureOf = (error: unknown) => `The limit could not be saved: ${errorText(error)}`

/**
 * The amount at which a run that uses OpenRouter stops. It's saved while the user types, and applies to the next run
 * even if saving fails.
 */
export function SpendLimitField({ typed, disabled }: { typed: string | null; disabled: boolean }) {
  const { saved, error: unread, take } = useSavedLimit()
  const { begin, error: unsaved, forget } = useBegun(saves, LIMIT_KEY)
  const text = typed ?? saved ?? ''
  const limit = parseSpendLimit(text)
  const problem =
    limit.kind === 'invalid'
      ? NOT_AN_AMOUNT
      : unsaved !== undefined
        ? failureOf(unsaved)
        : unread === undefined
          ? undefined
          : unreadLimit(unread)

  const change = (next: string) => {
    choose({ limit: next })
    forget()
    const wanted = parseSpendLimit(next)
    if (wanted.kind === 'invalid' || (wanted.kind === 'empty' && !saved)) return
    take(() => (wanted.kind === 'ok' ? wanted.usd : null))
    const store = () =>
      wanted.kind === 'ok' ? acpUpsertConfig(LIMIT_KEY, wanted.usd) : acpRemoveConfig(LIMIT_KEY, false)
    void begin({ work: () => inTurn(LIMIT_KEY, store), failed: TITLE, reason: failureOf })
  }

  return (
    <div className="flex flex-col gap-1.5">
      <div className={cn('flex flex-wrap items-center gap-2', typeScale.body)}>
        {TITLE}
        <span className="flex items-center gap-1">
          <span aria-hidden>$</span>
          <Input
            aria-label={`${TITLE} (US dollars, OpenRouter)`}
            aria-invalid={problem === NOT_AN_AMOUNT || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder="no limit"
            className={cn('w-24', problem === NOT_AN_AMOUNT && 'border-qv-err-solid')}
            disabled={disabled || saved === undefined}
            value={text}
            onChange={({ target }) => change(target.value)}
          />
        </span>
        <span className="text-qv-ink-3">(OpenRouter)</span>
      </div>
      {problem ? (
        <ErrorLine>{problem}</ErrorLine>
      ) : (
        <p className={typeScale.meta}>
          {limit.kind === 'ok'
            ? `Once OpenRouter has billed $${limit.usd.toFixed(2)}, the run stops and what the model built is scored.`
            : 'Every single-model run has the same call budget. Set an amount to also stop a run once OpenRouter has billed it.'}
        </p>
      )}
    </div>
  )
}
