import type { ReactNode } from 'react'
import { FormattedMessage, type IntlShape, useIntl } from 'react-intl'
import { formatCompactTokens } from '../../../shared/figures/counts.ts'
import { radii } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { promptReadMessages as messages } from './messages.ts'
import type { ReadCache, TurnReading } from './turn-reading.ts'

/** The two parts of the bar, as fractions of the whole. */
export interface PromptBarFractions {
  cached: number
  read: number
}

const fraction = (part: number, whole: number) => Math.min(1, Math.max(0, part / whole))

export function promptReadBar({
  progress,
  cache,
}: Pick<TurnReading, 'progress' | 'cache'>): PromptBarFractions | undefined {
  if (!progress || progress.total <= 0) return
  if (cache?.freshDone === undefined) return { cached: 0, read: fraction(progress.done, progress.total) }
  return {
    cached: fraction(cache.cached, cache.total),
    read: fraction(Math.min(cache.fresh, cache.freshDone), cache.total),
  }
}

const parts = { cached: 'bg-qv-cache', read: 'bg-qv-phase-reading' }

export function PromptReadBar({
  bar,
  cache,
  label,
  testId,
}: {
  bar: PromptBarFractions
  cache?: ReadCache
  label: string
  testId: string
}) {
  const intl = useIntl()
  const count = (tokens: number) => formatCompactTokens(intl, tokens)
  const width = (part: number) => ({ width: `${(part * 100).toFixed(2)}%` })
  const isSplit = cache && cache.cached > 0 && cache.freshDone !== undefined
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.floor(Math.min(1, bar.cached + bar.read) * 100)}
      aria-valuetext={
        isSplit
          ? intl.formatMessage(messages.barText, {
              cached: count(cache.cached),
              done: count(Math.min(cache.fresh, cache.freshDone!)),
              fresh: count(cache.fresh),
            })
          : undefined
      }
      data-testid={testId}
      data-cached={cache?.cached}
      className={cn(
        'flex h-2 w-full max-w-sm overflow-hidden border border-qv-border-strong bg-qv-surface',
        radii.pill,
      )}
    >
      {bar.cached > 0 && <div data-testid="prompt-read-cached" className={parts.cached} style={width(bar.cached)} />}
      <div data-testid="prompt-read-new" className={parts.read} style={width(bar.read)} />
    </div>
  )
}

/** What the engine remembers of the prompt, and what it reads. */
export function PromptReadText({ cache }: { cache: ReadCache }) {
  const intl = useIntl()
  const count = (tokens: number) => formatCompactTokens(intl, tokens)
  const total = count(cache.total)
  const swatched = (part: keyof typeof parts) => (text: ReactNode[]) => (
    <span className="whitespace-nowrap">
      <span
        data-testid={`prompt-read-swatch-${part}`}
        className={cn('mr-1 inline-block size-2 rounded-[2px]', parts[part])}
      />
      {text}
    </span>
  )
  return (
    <>
      {cache.cached === 0 ? (
        <FormattedMessage {...messages.cold} values={{ total }} />
      ) : (
        <FormattedMessage
          {...messages.split}
          values={{
            total,
            cached: count(cache.cached),
            fresh: count(cache.fresh),
            c: swatched('cached'),
            n: swatched('read'),
          }}
        />
      )}
      {cache.evicted && (
        <span data-testid="prompt-read-evicted">
          {' · '}
          {intl.formatMessage(
            cache.evicted.whileKeeping === 'anotherConversation' ? messages.lostToOtherChat : messages.lostToRoom,
            { evicted: count(cache.evicted.tokens) },
          )}
        </span>
      )}
    </>
  )
}

export function freshReadText(intl: IntlShape, { cached, fresh, freshDone }: ReadCache): string | undefined {
  if (cached === 0 || freshDone === undefined) return
  const count = (tokens: number) => formatCompactTokens(intl, tokens)
  return intl.formatMessage(messages.freshOf, { done: count(Math.min(fresh, freshDone)), fresh: count(fresh) })
}
