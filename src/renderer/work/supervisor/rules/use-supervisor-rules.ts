import { useCallback, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { listOrEmpty } from '../../../../shared/checks.ts'
import { errorText } from '../../../../shared/error-text.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import { parseRule, type SupervisorRule } from '../../../../shared/supervisor/rule.ts'
import { createChangeOrder } from '../change-order.ts'
import { SupervisorClient } from '../supervisor-client.ts'
import { rulesMessages as messages } from './messages.ts'

type RulesAnswer = Awaited<ReturnType<typeof SupervisorClient.rules>>

const rulesIn = ({ rules }: RulesAnswer) => listOrEmpty(rules).filter(isRecord).map(parseRule)

/** A write, as the handler of a click begins it. It answers whether it was done. */
export type Act = (call: () => Promise<RulesAnswer>) => Promise<boolean>

/** The engine's rules. Whatever changes one of them answers with all. */
export function useSupervisorRules() {
  const { formatMessage } = useIntl()
  const [rules, setRules] = useState<SupervisorRule[]>()
  const [error, setError] = useState<string>()
  const [order] = useState(createChangeOrder)

  const show = useCallback((next: SupervisorRule[]) => {
    setRules(next)
    setError(undefined)
  }, [])

  const refresh = useCallback(async () => {
    const isNews = order.read()
    try {
      const next = rulesIn(await SupervisorClient.rules())
      if (isNews()) show(next)
    } catch (failure) {
      if (isNews()) setError(errorText(failure))
    }
  }, [order, show])
  useEffect(() => void refresh(), [refresh])

  const act: Act = async (call) => {
    const isNews = order.change()
    try {
      const next = rulesIn(await call())
      if (isNews()) show(next)
      return true
    } catch (failure) {
      setError(formatMessage(messages.failed, { error: errorText(failure) }))
      return false
    }
  }

  /** Answers the id of the new rule, if there is one. */
  async function propose(text: string): Promise<{ isDone: boolean; ruleId?: string }> {
    const known = new Set(rules?.map(({ ruleId }) => ruleId))
    const isNews = order.change()
    try {
      const draft = { text, source: 'Settings, Supervisor, Rules', applies: 'Global' }
      const next = rulesIn(await SupervisorClient.proposeRule(draft))
      if (isNews()) show(next)
      return { isDone: true, ruleId: next.find(({ ruleId }) => !known.has(ruleId))?.ruleId }
    } catch (failure) {
      setError(errorText(failure))
      return { isDone: false }
    }
  }

  return { rules, error, refresh, act, propose }
}
