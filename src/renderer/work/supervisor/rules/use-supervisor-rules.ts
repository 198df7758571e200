import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { listOrEmpty } from '../../../../shared/checks.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import { parseRule, type SupervisorRule } from '../../../../shared/supervisor/rule.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { createLatest } from '../../../stores/latest.ts'
import { SupervisorClient } from '../supervisor-client.ts'
import { rulesMessages as messages } from './messages.ts'

type RulesAnswer = Awaited<ReturnType<typeof SupervisorClient.rules>>

const rulesIn = ({ rules }: RulesAnswer) => listOrEmpty(rules).filter(isRecord).map(parseRule)

/** A write, as the handler of a click begins it. It answers whether it was done. */
export type Act = (call: () => Promise<RulesAnswer>) => Promise<boolean>

/** The engine's rules. Whatever changes one of them answers with all. */
export function useSupervisorRules() {
  const { formatMessage } = useIntl()
  const {
    data: rules,
    error,
    again,
    take,
  } = useRead(['supervisor', 'rules'], async () => rulesIn(await SupervisorClient.rules()))
  const [failure, setFailure] = useState<string>()
  const changes = useMemo(
    () =>
      createLatest<SupervisorRule[]>((next) => {
        take(() => next)
        setFailure(undefined)
      }),
    [take],
  )

  const refresh = () => {
    setFailure(undefined)
    return again()
  }

  const act: Act = async (call) => {
    try {
      await changes.ask(async () => rulesIn(await call()))
      return true
    } catch (refusal) {
      setFailure(formatMessage(messages.failed, { error: errorText(refusal) }))
      return false
    }
  }

  /** Answers the id of the new rule, if there is one. */
  async function propose(text: string): Promise<{ isDone: boolean; ruleId?: string }> {
    const known = new Set(rules?.map(({ ruleId }) => ruleId))
    const draft = { text, source: 'Settings, Supervisor, Rules', applies: 'Global' }
    try {
      const next = await changes.ask(async () => rulesIn(await SupervisorClient.proposeRule(draft)))
      return { isDone: true, ruleId: next.find(({ ruleId }) => !known.has(ruleId))?.ruleId }
    } catch (refusal) {
      setFailure(errorText(refusal))
      return { isDone: false }
    }
  }

  return { rules, error: failure ?? (error === undefined ? undefined : errorText(error)), refresh, act, propose }
}
