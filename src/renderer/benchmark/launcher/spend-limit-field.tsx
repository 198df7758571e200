import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { acpReadConfig, acpRemoveConfig, acpUpsertConfig } from '../../engine/configuration/config.ts'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { createStore } from '../../stores/create-store.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { parseSpendLimit } from './spend-limit.ts'

const KEY = 'BENCH_MAX_USD'
const INVALID = 'Enter a dollar amount above zero, like 5 or 2.50. This value is not saved.'

/** What was typed and is no amount. Nothing else keeps it, and a run would go on without the limit that was meant. */
export const unreadSpendLimit = createStore<string | null>(null)

/** At what bill OpenRouter's runs stop. Each amount is saved as it is typed. */
export function SpendLimitField({ disabled }: { disabled: boolean }) {
  const [text, setText] = useState(unreadSpendLimit.get() ?? '')
  const [isRead, setRead] = useState(false)
  const [isSaved, setSaved] = useState(false)
  const [problem, setProblem] = useState<string | null>(unreadSpendLimit.get() === null ? null : INVALID)

  useEffect(() => {
    let isWanted = true
    acpReadConfig(KEY).then(
      (stored) => {
        if (!isWanted) return
        setRead(true)
        if (stored === null || stored === '') return
        setSaved(true)
        if (unreadSpendLimit.get() === null) setText(String(stored))
      },
      (error) => isWanted && setProblem(`Your saved limit could not be read: ${errorText(error)}`),
    )
    return () => {
      isWanted = false
    }
  }, [])

  const change = (next: string) => {
    setText(next)
    const limit = parseSpendLimit(next)
    unreadSpendLimit.set(limit.kind === 'invalid' ? next : null)
    setProblem(limit.kind === 'invalid' ? INVALID : null)
    if (limit.kind === 'invalid' || (limit.kind === 'empty' && !isSaved)) return
    setSaved(limit.kind === 'ok')
    inTurn(KEY, () => (limit.kind === 'ok' ? acpUpsertConfig(KEY, limit.usd) : acpRemoveConfig(KEY, false))).catch(
      (error) => setProblem(`The limit could not be saved: ${errorText(error)}`),
    )
  }

  const limit = parseSpendLimit(text)
  return (
    <div className="flex flex-col gap-1.5">
      <div className={cn('flex flex-wrap items-center gap-2', typeScale.body)}>
        Stop a run at
        <span className="flex items-center gap-1">
          <span aria-hidden>$</span>
          <Input
            aria-label="Stop a run at (US dollars, OpenRouter)"
            aria-invalid={problem === INVALID || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder="no limit"
            className={cn('w-24', problem === INVALID && 'border-qv-err-solid')}
            disabled={disabled || !isRead}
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
