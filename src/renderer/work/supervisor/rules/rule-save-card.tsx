import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import type { SupervisorRule } from '../../../../shared/supervisor/rule.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { FormField } from '../../../foundation/kit/form-field.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { scrollIntoViewRef } from '../../../foundation/kit/scroll-into-view-ref.ts'
import { Segmented } from '../../../foundation/kit/segmented.tsx'
import { fontWeight, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { useStore } from '../../../stores/use-store.ts'
import { SupervisorClient } from '../supervisor-client.ts'
import { buildRuleScope } from './build-rule-scope.ts'
import { rulesMessages as messages } from './messages.ts'
import { RuleExampleBox } from './rule-example-box.tsx'
import { closeRuleSaveCard, ruleSaveDrafts, type SaveDraft, shownRuleSaveCard } from './save-draft.ts'
import { useRuleDecisions } from './use-supervisor-rules.ts'

const KEEP_NEW_ANSWER = 'keep_new'
const EMPTY_SAVE_DRAFT: SaveDraft = { choice: 'permanent', end: '', condition: '', askAgain: '', overlapAnswer: '' }

/** Lets the user choose how long a proposed rule applies, and which rule to keep if several say the same. */
export function RuleSaveCard({ rule }: { rule: SupervisorRule }) {
  const { formatMessage } = useIntl()
  const { ruleId, overlaps, examples } = rule
  const { act, isRunning } = useRuleDecisions(ruleId)
  const draft = useStore(ruleSaveDrafts, (all) => all.get(ruleId)) ?? EMPTY_SAVE_DRAFT
  const { choice, end, condition, askAgain, overlapAnswer } = draft
  const change = (changed: Partial<SaveDraft>) => ruleSaveDrafts.put(ruleId, { ...draft, ...changed })
  const isFound = useStore(shownRuleSaveCard, (open) => open?.isFound)
  const hasOverlaps = overlaps.length > 0

  // Scroll the card into view, because it may open far from the button. It only takes focus if the user isn't typing
  // somewhere else.
  const card = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isFound) return
    shownRuleSaveCard.set({ ruleId, isFound: true })
    scrollIntoViewRef(card.current)
    if (!document.activeElement?.matches('input, textarea'))
      card.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus({ preventScroll: true })
  }, [isFound, ruleId])

  const scope = buildRuleScope(choice, end, condition, askAgain)
  const missing =
    scope === null
      ? messages[choice === 'until' ? 'needDate' : 'needCondition']
      : hasOverlaps && !overlapAnswer
        ? messages.needOverlap
        : undefined
  const hasExamples = examples.shouldBlock.length + examples.shouldAllow.length > 0

  return (
    <div
      ref={card}
      data-testid="supervisor-rule-save-card"
      className="flex flex-col gap-4 border-t border-qv-border pt-4"
    >
      <h3 className={cn(typeScale.body, fontWeight.semibold)}>{formatMessage(messages.saveTitle)}</h3>
      <div className="flex flex-col gap-1.5">
        <p className={typeScale.meta}>{formatMessage(messages.scopeAsk)}</p>
        <Segmented
          aria-label={formatMessage(messages.scopeAsk)}
          className="max-w-full flex-wrap"
          value={choice}
          onChange={(next) => change({ choice: next })}
          options={(['permanent', 'until', 'while'] as const).map((value) => ({
            value,
            label: formatMessage(messages[value]),
          }))}
        />
      </div>
      {choice === 'until' && (
        <FormField label={formatMessage(messages.untilLabel)} className="max-w-64">
          {(control) => (
            <Input
              {...control}
              type="datetime-local"
              value={end}
              onChange={({ target }) => change({ end: target.value })}
            />
          )}
        </FormField>
      )}
      {choice === 'while' && (
        <div className="grid gap-3 @lg:grid-cols-2">
          <FormField label={formatMessage(messages.whileLabel)}>
            {(control) => (
              <Input {...control} value={condition} onChange={({ target }) => change({ condition: target.value })} />
            )}
          </FormField>
          <FormField label={formatMessage(messages.confirmByLabel)}>
            {(control) => (
              <Input
                {...control}
                type="datetime-local"
                value={askAgain}
                onChange={({ target }) => change({ askAgain: target.value })}
              />
            )}
          </FormField>
        </div>
      )}

      {hasOverlaps && (
        <div data-testid="supervisor-rule-overlaps" className="flex flex-col gap-1.5">
          <p className={typeScale.meta}>{formatMessage(messages.overlapsTitle)}</p>
          <ul className="mb-2 flex flex-col gap-2">
            {overlaps.map((other, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an id may be missing
              <li key={at} className="flex flex-col border-l-2 border-qv-border-strong pl-3">
                <span className={cn('wrap-anywhere', typeScale.body)}>{other.text}</span>
                <span className={cn('flex flex-wrap gap-x-3', typeScale.meta)}>
                  <span>{formatMessage(messages.overlapScore, { pct: Math.round(other.overlap * 100) })}</span>
                  <span className="font-mono wrap-anywhere">{other.ruleId}</span>
                </span>
              </li>
            ))}
          </ul>
          <p className={typeScale.meta}>{formatMessage(messages.overlapsAsk)}</p>
          <Segmented
            aria-label={formatMessage(messages.overlapsAsk)}
            className="max-w-full flex-wrap"
            value={overlapAnswer}
            onChange={(answer) => change({ overlapAnswer: answer })}
            options={[
              { value: KEEP_NEW_ANSWER, label: formatMessage(messages.keepNew) },
              ...overlaps.map((other) => ({
                value: `keep_old:${other.ruleId}`,
                label: (
                  <span className="min-w-0 truncate">{formatMessage(messages.keepOld, { id: other.ruleId })}</span>
                ),
              })),
            ]}
          />
        </div>
      )}

      {hasExamples ? (
        <div className="flex flex-col gap-1.5">
          <p className={typeScale.meta}>{formatMessage(messages.examples)}</p>
          <div className="grid gap-3 @lg:grid-cols-2">
            <RuleExampleBox title={formatMessage(messages.shouldBlock)} lines={examples.shouldBlock} tone="err" />
            <RuleExampleBox title={formatMessage(messages.shouldAllow)} lines={examples.shouldAllow} tone="ok" />
          </div>
        </div>
      ) : (
        <p className={typeScale.meta}>{formatMessage(messages.noExamples)}</p>
      )}

      <div className="flex flex-wrap items-center justify-end gap-2">
        {missing && (
          <p role="status" className={cn('mr-auto', typeScale.bodyMuted)}>
            {formatMessage(missing)}
          </p>
        )}
        <div className="flex gap-2">
          <Button variant="ghost" onClick={() => closeRuleSaveCard(ruleId)}>
            {formatMessage(messages.cancel)}
          </Button>
          <Button
            variant="primary"
            data-testid="supervisor-rule-save"
            disabled={isRunning || missing !== undefined}
            onClick={() =>
              act(messages.save, () =>
                SupervisorClient.saveRule(ruleId, scope!, hasOverlaps ? overlapAnswer : undefined),
              )
            }
          >
            {formatMessage(messages.save)}
          </Button>
        </div>
      </div>
    </div>
  )
}
