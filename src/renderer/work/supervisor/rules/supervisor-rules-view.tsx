import PenLine from 'lucide-react/icons/pen-line'
import Scale from 'lucide-react/icons/scale'
import { useId } from 'react'
import { useIntl } from 'react-intl'
import { AlertBox } from '../../../foundation/kit/alert-box.tsx'
import { Button } from '../../../foundation/kit/button.tsx'
import { EmptyState } from '../../../foundation/kit/empty-state.tsx'
import { fontWeight, surfaces, typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { textareaClass } from '../../../foundation/look/field-classes.ts'
import { useStore } from '../../../stores/use-store.ts'
import { SupervisorPageShell } from '../console/supervisor-page-shell.tsx'
import { useKeptText } from '../use-kept-text.ts'
import { rulesMessages as messages } from './messages.ts'
import { closeSaveCard, openSaveCard, saveDraft } from './save-draft.ts'
import { SupervisorRuleCard } from './supervisor-rule-card.tsx'
import { type Act, useSupervisorRules } from './use-supervisor-rules.ts'

/** The rules that the supervisor holds jobs to. Anybody proposes one, and the person decides. */
export default function SupervisorRulesView() {
  const { formatMessage } = useIntl()
  const { rules, error, refresh, act, propose } = useSupervisorRules()
  const openId = useStore(saveDraft, (draft) => draft?.ruleId)

  const actAndClose: Act = async (call) => {
    const isDone = await act(call)
    if (isDone) closeSaveCard()
    return isDone
  }
  async function proposeAndOpen(text: string) {
    const { isDone, ruleId } = await propose(text)
    if (ruleId !== undefined) openSaveCard(ruleId)
    return isDone
  }

  return (
    <SupervisorPageShell
      tab="rules"
      title={formatMessage(messages.title)}
      subtitle={formatMessage(messages.subtitle)}
      refreshLabel={formatMessage(messages.refresh)}
      refresh={refresh}
    >
      {error !== undefined && (
        <AlertBox isSticky testId="supervisor-rules-error">
          {error}
        </AlertBox>
      )}
      <NewRuleCard propose={proposeAndOpen} />
      {rules?.length === 0 && (
        <EmptyState icon={<Scale />} title={formatMessage(messages.empty)} body={formatMessage(messages.emptyBody)} />
      )}
      {rules?.map((rule, at) => (
        <SupervisorRuleCard key={rule.ruleId || at} rule={rule} isSaveOpen={rule.ruleId === openId} act={actAndClose} />
      ))}
    </SupervisorPageShell>
  )
}

function NewRuleCard({ propose }: { propose: (text: string) => Promise<boolean> }) {
  const { formatMessage } = useIntl()
  const { text: draft, setText: setDraft, clear } = useKeptText('new rule')
  const id = useId()
  return (
    <section data-clear-of-chrome="true" className={cn('flex flex-col gap-3 p-4', surfaces.card)}>
      <div className="flex flex-col gap-0.5">
        <label htmlFor={id} className={cn(typeScale.body, fontWeight.semibold)}>
          {formatMessage(messages.newRule)}
        </label>
        <p id={`${id}hint`} className={typeScale.meta}>
          {formatMessage(messages.newRuleHint)}
        </p>
      </div>
      <textarea
        id={id}
        aria-describedby={`${id}hint`}
        data-testid="supervisor-rule-draft"
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
        className={textareaClass}
      />
      <Button
        icon={<PenLine />}
        data-testid="supervisor-rule-propose"
        className="self-end"
        disabled={!draft.trim()}
        onClick={async () => {
          if (await propose(draft.trim())) clear(draft)
        }}
      >
        {formatMessage(messages.propose)}
      </Button>
    </section>
  )
}
