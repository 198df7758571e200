import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { acpReadConfig, acpRemoveConfig, acpUpsertConfig } from '../../engine/configuration/config.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { createStore } from '../../stores/create-store.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { parseSpendLimit } from './spend-limit.ts'

const KEY = 'BENCH_MAX_USD'
const TITLE = 'Stop a run at'
const INVALID = 'Enter a dollar amount above zero, like 5 or 2.50. This value is not saved.'

/** Each amount takes the place of the one before. */
const saves = createBegun<unknown>({ isRepeatable: true })
const failureOf = (error: unknown) => `The limit could not be saved: ${errorText(error)}`

/** What was typed and is no amount. Nothing else keeps it, and a run would go on without the limit that was meant. */
export const unreadSpendLimit = createStore<string | null>(null)

/** At what bill OpenRouter's runs stop. Each amount is saved as it is typed. */
export function SpendLimitField({ disabled }: { disabled: boolean }) {
  const { data: stored, error: unread, take } = useRead(['config', KEY], () => acpReadConfig(KEY))
  /** It lies over what is stored. */
  const [typed, setTyped] = useState(unreadSpendLimit.get())
  const { begin, error: unsaved, forget } = useBegun(saves, KEY)
  const isSaved = stored !== undefined && stored !== null && stored !== ''
  const text = typed ?? (isSaved ? String(stored) : '')
  const limit = parseSpendLimit(text)
  const problem =
    typed !== null && limit.kind === 'invalid'
      ? INVALID
      : unsaved !== undefined
        ? failureOf(unsaved)
        : unread === undefined
          ? undefined
          : `Your saved limit could not be read: ${errorText(unread)}`

  const change = (next: string) => {
    setTyped(next)
    forget()
    const wanted = parseSpendLimit(next)
    unreadSpendLimit.set(wanted.kind === 'invalid' ? next : null)
    if (wanted.kind === 'invalid' || (wanted.kind === 'empty' && !isSaved)) return
    take(() => (wanted.kind === 'ok' ? wanted.usd : null))
    const store = () => (wanted.kind === 'ok' ? acpUpsertConfig(KEY, wanted.usd) : acpRemoveConfig(KEY, false))
    void begin({ work: () => inTurn(KEY, store), failed: TITLE, reason: failureOf })
  }

  return (
    <div className="flex flex-col gap-1.5">
      <div className={cn('flex flex-wrap items-center gap-2', typeScale.body)}>
        {TITLE}
        <span className="flex items-center gap-1">
          <span aria-hidden>$</span>
          <Input
            aria-label={`${TITLE} (US dollars, OpenRouter)`}
            aria-invalid={problem === INVALID || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder="no limit"
            className={cn('w-24', problem === INVALID && 'border-qv-err-solid')}
            disabled={disabled || stored === undefined}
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
