import { useIntl } from 'react-intl'
import { numberOrNull, textOrNull } from '../../../shared/checks.ts'
import { isRecord } from '../../../shared/is-record.ts'
import type { FormingCalls } from '../../chat/working/forming-calls.ts'
import { fontWeight, radii, surfaces, tabularNums, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { formingMessages as messages } from './messages.ts'

/**
 * Shows the tool calls that a turn has written so far. The record comes from the engine, and any field may be missing.
 */
export function FormingCallsPanel({ forming }: { forming: FormingCalls }) {
  const { formatMessage, formatNumber } = useIntl()
  const digits = (count: unknown) => formatNumber(numberOrNull(count) ?? 0)
  const calls = forming.calls.filter(isRecord)
  const repeats = numberOrNull(forming.repeatedCalls) ?? 0
  const tool = textOrNull(forming.repeatedTitle)
  const text = textOrNull(forming.text)
  return (
    <div data-testid="forming-panel" className={cn('flex flex-col gap-3 p-4', typeScale.body, tabularNums)}>
      <div className="flex flex-col gap-0.5">
        <div className={cn(typeScale.h2, fontWeight.semibold)}>
          {formatMessage(messages.callsHeading, { count: calls.length })}
        </div>
        <div className={typeScale.meta}>
          {formatMessage(messages.received, {
            arguments: digits(forming.argumentChars),
            reasoning: numberOrNull(forming.reasoningChars) ? digits(forming.reasoningChars) : 'none',
          })}
        </div>
        {repeats > 0 && (
          <div data-testid="forming-panel-repeats" className={cn('text-qv-meta', toneText.warn, fontWeight.semibold)}>
            {tool
              ? formatMessage(messages.repeatsOfOne, { count: repeats, tool })
              : formatMessage(messages.repeatsOfMany, { count: repeats })}
          </div>
        )}
      </div>
      <ol data-testid="forming-panel-calls" className="flex flex-col gap-1">
        {calls.map((call, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: calls are only added at the end
          <li key={at} title={textOrNull(call.name) ?? undefined} className="flex items-baseline gap-2">
            <span className={cn('min-w-4 shrink-0 text-right', typeScale.meta)}>{at + 1}.</span>
            <span className="min-w-0 flex-1 truncate">{textOrNull(call.title) ?? textOrNull(call.name)}</span>
            <span className={cn('shrink-0', typeScale.meta)}>
              {formatMessage(messages.callChars, { chars: digits(call.argumentChars) })}
            </span>
          </li>
        ))}
      </ol>
      {text && (
        <div className="flex flex-col gap-1">
          <div className={typeScale.meta}>
            {formatMessage(messages.textHeading, { chars: digits([...text].length) })}
          </div>
          <pre
            data-testid="forming-panel-text"
            className={cn('p-2 wrap-anywhere whitespace-pre-wrap', typeScale.mono, surfaces.inset, radii.control)}
          >
            {text}
          </pre>
        </div>
      )}
    </div>
  )
}
