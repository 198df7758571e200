import Archive from 'lucide-react/icons/archive'
import Layers from 'lucide-react/icons/layers'
import PenLine from 'lucide-react/icons/pen-line'
import ScrollText from 'lucide-react/icons/scroll-text'
import { useIntl } from 'react-intl'
import { formatCompactTokens } from '../../../shared/figures/counts.ts'
import type { CompactionPreview, KeptPillar } from '../../../shared/protocol/compaction.ts'
import { formatElapsed } from '../../../shared/time/durations.ts'
import { Chip } from '../../foundation/kit/chip.tsx'
import { Disclosure } from '../../foundation/kit/disclosure.tsx'
import { ScrollBox } from '../../foundation/kit/scroll-box.tsx'
import { fontWeight, radii, tabularNums, toneText, typeScale } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { contextRailMessages as messages } from './messages.ts'
import { RailSection } from './rail-section.tsx'

interface SectionProps {
  preview: CompactionPreview
}

const monoText = cn('bg-qv-surface-2 p-2.5 font-mono text-qv-mono whitespace-pre-wrap text-qv-ink-2', radii.control)

/** Lists what a compaction keeps word for word. */
export function KeptSection({ preview: { kept, keptBudgetTokens } }: SectionProps) {
  const intl = useIntl()
  const { formatMessage } = intl
  return (
    <RailSection
      title={formatMessage(messages.keptTitle)}
      why={formatMessage(messages.keptWhy)}
      icon={<Archive />}
      testId="context-rail-kept"
    >
      <p className={typeScale.meta}>
        {typeof keptBudgetTokens === 'number'
          ? formatMessage(messages.budget, { tokens: formatCompactTokens(intl, keptBudgetTokens) })
          : formatMessage(messages.budgetUnknown)}
      </p>
      <div className="flex flex-col gap-2">
        {kept.map((pillar) => (
          <ContextPillar key={pillar.id} pillar={pillar} />
        ))}
      </div>
    </RailSection>
  )
}

function ContextPillar({ pillar }: { pillar: KeptPillar }) {
  const intl = useIntl()
  const { formatMessage } = intl
  const { id, items, leftOut, cut, tokens, error } = pillar
  const isEmpty = items.length === 0 && !error && leftOut === 0
  return (
    <Disclosure
      testId={`context-pillar-${id}`}
      title={formatMessage(messages[id])}
      meta={
        <span className="flex gap-1.5">
          <Chip>{formatMessage(messages.count, { count: items.length })}</Chip>
          {!isEmpty && typeof tokens === 'number' && (
            <Chip tone="accent">{formatMessage(messages.tokens, { tokens: formatCompactTokens(intl, tokens) })}</Chip>
          )}
        </span>
      }
    >
      <div className="flex flex-col gap-2">
        {error && <p className={toneText.err}>{formatMessage(messages.unreadable, { error })}</p>}
        {isEmpty && <p className={typeScale.meta}>{formatMessage(messages.nothing)}</p>}
        {leftOut > 0 && <p className={toneText.warn}>{formatMessage(messages.leftOut, { count: leftOut })}</p>}
        {cut > 0 && <p className={toneText.warn}>{formatMessage(messages.cut, { count: cut })}</p>}
        {items.length > 0 && (
          <ol className={cn('list-decimal space-y-1.5 pl-5 whitespace-pre-wrap text-qv-ink-2', tabularNums)}>
            {items.map((item, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list is replaced as a whole
              <li key={at}>{item}</li>
            ))}
          </ol>
        )}
      </div>
    </Disclosure>
  )
}

/** Lists what the model writes at each compaction, and how the last compaction went. */
export function WritesSection({ preview: { writtenParts, last } }: SectionProps) {
  const intl = useIntl()
  const { formatMessage, formatDate } = intl
  const lastText = () => {
    if (!last) return formatMessage(messages.neverCompacted)
    const { tokensBefore: before, tokensAfter: after, elapsedMs, at } = last
    const elapsed = formatElapsed(elapsedMs / 1000)
    const when = formatDate(at, { dateStyle: 'medium', timeStyle: 'short' })
    if (typeof before !== 'number' || typeof after !== 'number')
      return formatMessage(messages.lastCompactionNoSize, { elapsed, when })
    const count = (tokens: number) => formatCompactTokens(intl, tokens)
    return formatMessage(messages.lastCompaction, { before: count(before), after: count(after), elapsed, when })
  }
  return (
    <RailSection
      title={formatMessage(messages.writesTitle)}
      why={formatMessage(messages.writesWhy)}
      icon={<PenLine />}
      testId="context-rail-writes"
    >
      <ol className="list-decimal space-y-2 pl-5">
        {writtenParts.map(({ heading, ask }) => (
          <li key={heading}>
            <span className={fontWeight.semibold}>{heading}</span>
            <p className="text-qv-ink-2">{ask}</p>
          </li>
        ))}
      </ol>
      <p data-testid="context-rail-last" className={cn(typeScale.meta, tabularNums)}>
        {lastText()}
      </p>
    </RailSection>
  )
}

/** Lists what is part of every turn, with or without a compaction. */
export function AlwaysHereSection({ preview: { alwaysHere } }: SectionProps) {
  const { formatMessage } = useIntl()
  const { scratchpad, ledgerTail } = alwaysHere
  return (
    <RailSection
      title={formatMessage(messages.alwaysTitle)}
      why={formatMessage(messages.alwaysWhy)}
      icon={<Layers />}
      testId="context-rail-always"
    >
      <p className={typeScale.zone}>{formatMessage(messages.scratchpad)}</p>
      {scratchpad ? (
        <ScrollBox as="pre" className={cn(monoText, 'max-h-60')}>
          {scratchpad}
        </ScrollBox>
      ) : (
        <p className={typeScale.meta}>{formatMessage(messages.noScratchpad)}</p>
      )}
      <p className={typeScale.zone}>{formatMessage(messages.ledgerTail)}</p>
      {ledgerTail.length > 0 ? (
        <ul className="list-disc space-y-1 pl-5 whitespace-pre-wrap text-qv-ink-2">
          {ledgerTail.map((entry, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list is replaced as a whole
            <li key={at}>{entry}</li>
          ))}
        </ul>
      ) : (
        <p className={typeScale.meta}>{formatMessage(messages.noLedger)}</p>
      )}
    </RailSection>
  )
}

export function LastKeptSection({ preview: { lastKept } }: SectionProps) {
  const { formatMessage } = useIntl()
  const title = formatMessage(messages.lastKeptTitle)
  return (
    <RailSection title={title} icon={<ScrollText />} testId="context-rail-last-kept">
      {lastKept ? (
        <Disclosure title={title} testId="context-rail-last-kept-body">
          <ScrollBox as="pre" className={cn(monoText, 'max-h-96')}>
            {lastKept}
          </ScrollBox>
        </Disclosure>
      ) : (
        <p className={typeScale.meta}>{formatMessage(messages.lastKeptNone)}</p>
      )}
    </RailSection>
  )
}
